import type { Component } from 'vue'
import AnalysisPanel from './analysis/analysis-panel.vue'
import EventsPanel from './events/events-panel.vue'
import RollcallPanel from './members/rollcall-panel.vue'
import SpeakingPanel from './members/speaking-panel.vue'
import PapersPanel from './papers/papers-panel.vue'
import ProblemsPanel from './problems/problems-panel.vue'
import DanmuPanel from './responses/danmu-panel.vue'
import EmojiPanel from './responses/emoji-panel.vue'
import PostsPanel from './responses/posts-panel.vue'
import ShortAnswersPanel from './short-answers/short-answers-panel.vue'
import SharedPicturesPanel from './shared-pictures/shared-pictures-panel.vue'
import SlidesPanel from './slides/slides-panel.vue'
import StudyTasksPanel from './study-tasks/study-tasks-panel.vue'

/** What the phone shows in a lesson, from top to bottom. Each area has a folder, and its panel here. */
export const panels: Component[] = [
  RollcallPanel,
  SpeakingPanel,
  ProblemsPanel,
  StudyTasksPanel,
  SlidesPanel,
  SharedPicturesPanel,
  PapersPanel,
  ShortAnswersPanel,
  AnalysisPanel,
  EmojiPanel,
  DanmuPanel,
  PostsPanel,
  EventsPanel,
]
