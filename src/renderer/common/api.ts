/**
 * Every path of the service that the client calls. Reading an entry, `API.teacher.get_lesson`, gives its
 * full address on the server chosen at that moment, so read it right before the call and don't keep it.
 * Names in braces are placeholders for `fillAddress`.
 */
import type { ServerInfo } from '@/shared/records/server'
import { serverList } from '@/shared/service-constants'
import { storageAvailable } from './common-utils'

/**
 * An entry is either a path or a group of further entries, nested to any depth. A path begins with
 * a slash, because it is appended directly to an origin that ends without one.
 */
interface Paths {
  readonly [key: string]: string | Paths
}

/**
 * Exists for the type checker only, with no value at run time. As the symbol isn't exported, other
 * modules can't write this property themselves, and a plain string is not accepted as an `Address`
 * without a cast. That keeps hand-made strings apart from those that carry a known path.
 */
declare const path: unique symbol

/** A full address. Its type remembers the path, by which `callService` finds the request and reply types. */
export type Address<Path> = string & { readonly [path]: Path }

/**
 * Mirrors the record at the type level: a group is mapped again, and a path becomes an address
 * that carries its literal text. `API.login`, for example, has the type
 * `Address<'/api/v3/user/login'>`. This works only while the paths stay literal types; widened to
 * `string`, they would all look alike.
 */
type Addresses<T extends Paths> = {
  readonly [K in keyof T]: T[K] extends Paths ? Addresses<T[K]> : Address<T[K]>
}

/** The origin of the chosen server. The choice is kept in local storage, which all windows share. */
export function getApiHost(): string {
  // The first server of the list serves until a stored choice names another, and also whenever
  // that choice can't be used. The type is widened to `string` because the stored domain need not
  // be one from the list.
  let domain: string = serverList[0].domain
  try {
    // Storage is read at each call and nothing is cached, which is why a choice made in another
    // window takes effect at the next read. The read stands inside the `try` because access to
    // local storage can itself throw.
    const stored = localStorage.getItem('serverInfo')
    // Nothing stored, or an empty string, skips the parsing. A stored `null` parses to null, which
    // the optional chaining lets through without an exception. A record such as `{"index":5}` has
    // no domain, and like an empty domain it leaves the default in place. With
    // `{"domain":"school.example"}` the host becomes `school.example`.
    if (stored) domain = JSON.parse(stored)?.domain || domain
  } catch (error) {
    // JSON that can't be parsed throws before the assignment, so `domain` still holds the default
    // and the caller gets a usable origin. The broken value stays in storage, and the error is
    // therefore logged again at every read until another server is kept.
    console.error('[getApiHost] exception:%s', error)
  }
  return `https://${domain}`
}

/** Sends all further calls to this server, also those of other windows. */
export function keepServer(server: ServerInfo): void {
  // A server without a domain is not stored, since it would replace an earlier choice with a
  // record that `getApiHost` can't use. If storage is unavailable nothing is kept or reported
  // either, and the calls go on to the server they used before.
  if (server.domain && storageAvailable(localStorage)) {
    // The whole record is stored, though `getApiHost` reads only its `domain`. It replaces the
    // earlier choice, and this window needs no further step: the getters of `API` look into
    // storage again at their next read. Addresses already read keep the old host.
    localStorage.setItem('serverInfo', JSON.stringify(server))
  }
}

/** Wraps a nested record of paths so that every read returns a full address. */
export function withApiHost<const T extends Paths>(record: T): Addresses<T> {
  // Builds a property descriptor for each entry. A path gets a getter, so the host is looked up
  // when the entry is read and not when the record is wrapped. A group is wrapped at once by the
  // same function, and its paths become getters in turn. Replacing a getter by a plain value would
  // fix the server that was chosen when this module loaded.
  const reads = Object.entries(record).map(([key, entry]) => [
    key,
    typeof entry === 'string'
      ? { enumerable: true, get: () => getApiHost() + entry }
      : { enumerable: true, value: withApiHost(entry) },
  ])
  // The descriptors have to be defined on the object itself. Copying the result with a spread or
  // `Object.assign` would run every getter and leave fixed strings. Without a setter or a writable
  // value, an assignment to an entry throws in module code. The entries are enumerable, so they
  // can be listed, but `Object.entries` also reads each address. The cast is needed because the
  // empty object gets its members only at run time.
  return Object.defineProperties({} as Addresses<T>, Object.fromEntries(reads))
}

/** Replaces the placeholders with escaped values: `fillAddress(API.get_feedback, { agent_id })`. */
export function fillAddress<A extends string>(address: A, values: Record<string, string | number>): A {
  // A name consists of letters, digits and underscores, so `{agent_id}` is matched as a whole. The
  // replacement is a function, whose result is inserted literally, so a `$` in a value has no
  // special meaning. The result keeps the type of the address, with the placeholders still in its
  // path, and `callService` can go on finding the request and reply types by it.
  return address.replace(/\{(\w+)\}/g, (braces, name) => {
    // Only the placeholder's name is put into lower case, not the keys of `values`. The key `id`
    // therefore fills both `{id}` and `{ID}`, while a key written `ID` is never found.
    const value = values[name.toLowerCase()]
    // Compared with undefined, so that 0 and an empty string count as values: an id of 0 gives `0`
    // in the path. A placeholder without a value stays with its braces, which lets an address be
    // filled in several steps. Escaping turns `7?a=1` into `7%3Fa%3D1`, so it stays within its
    // segment, and an ampersand in a query value begins no new parameter.
    return value === undefined ? braces : encodeURIComponent(value)
  }) as A
}

/** The address of a path on a host other than the chosen server. */
export const addressOn = <Path extends string>(origin: string, path: Path) => (origin + path) as Address<Path>

/**
 * A group such as `API.teacher` may be kept, because its entries are still getters; taking
 * `get_lesson` out of it reads the address at that moment. Several names share one path, as
 * `send_content_to_ai` and `get_ai_problems_status` do, and then their address types are the same
 * too, so the name alone tells them apart. Some paths end with a slash and others don't; it is
 * part of the address that is sent. Entries with braces, also those in a query as in
 * `send_feedback`, have to go through `fillAddress` before the call.
 */
export const API = withApiHost({
  // Sign-in and user
  user_info: '/api/v3/user/basic-info',
  login_pre_info: '/api/v3/user/login/pre-info',
  login: '/api/v3/user/login',
  waitForScan: '/api/v3/user/login/wait-for-scan',
  loginWithCode: '/api/v3/user/login/login-with-code',
  logout: '/api/v3/user/logout',
  captcha_verify: '/api/v3/user/captcha/verify',
  code_send: '/api/v3/user/code/send',
  account_login: '/api/v3/user/login/app',

  // Upload tokens
  qiniu_token: '/pc/generate_qiniu_token',
  get_qiniu_token: '/api/v3/user/qiniu-token',
  get_oss_sts_token: '/pc/oss_sts_token/ppt/',
  get_oss_sts_token_chat: '/pc/oss_sts_token/ai_conversation/',

  // AI question generation
  get_ai_auth: '/v/course_meta/ai_perm',
  send_content_to_ai: '/v/course_meta/problem_generate',
  get_ai_problems_status: '/v/course_meta/problem_generate',
  cancel_ai_problems: '/v/course_meta/cancel_problem_generate',
  get_ai_problems_result: '/v/course_meta/problem_generate_result',
  set_ai_problems_feedback: '/v/course_meta/problem_generate_feedback',
  send_ai_problems_usage: '/v/course_meta/problem_generate_usage',
  is_bind_phone: '/v/course_meta/user_info',

  // AI agents and chat
  get_ai_agent_list: '/c27/online_courseware/lmr/agent/',
  get_ai_agent_capability: '/c27/online_courseware/lmr/agent/{id}/capability/',
  get_agent_capability_conversation: '/c27/online_courseware/capability-conversation/',
  create_agent_capability_conversation: '/c27/online_courseware/capability-conversation/',
  delete_agent_capability_conversation: '/c27/online_courseware/capability-conversation/{pk}/',
  get_conversation_talk_records: '/c27/online_courseware/capability-conversation/{pk}/talk_records/',
  send_message_stream: '/api/v3/ai/online-courseware/capability-conversation/send-message-stream',
  set_message_feedback: '/c27/online_courseware/lmr/ai_qa/{agent_id}/like/feedback/',
  send_feedback: '/c27/online_courseware/lmr/ai_qa/{agent_id}/step/feedback/?university_id={university_id}',
  get_feedback: '/c27/online_courseware/lmr/ai_qa/{agent_id}/step/feedback/detail/',
  get_prompt_teams: '/c27/online_courseware/agent/prompt/category_teams/',
  get_prompt: '/c27/online_courseware/agent/prompt/',
  get_lecture_assistant_permission: '/c27/online_courseware/lmr/agent/category_permission/',

  // Lecture companion
  create_lecture_assistant_speech_task: '/api/v3/ai-lesson-companion/create-task',
  stop_lecture_assistant_speech_task: '/api/v3/ai-lesson-companion/stop-task',
  query_lecture_assistant_speech_task: '/api/v3/ai-lesson-companion/query-task-state',
  ping_lecture_assistant_speech_task: '/api/v3/ai-lesson-companion/ping',
  query_lecture_assistant_summary: '/api/v3/ai-lesson-companion/query-lesson-summary',
  toggle_lecture_assistant: '/api/v3/ai-lesson-companion/update-config',
  get_intent_recognize: '/api/v3/ai-lesson-companion/intent-recognize',
  save_speech_text: '/api/v3/ai-lesson-companion/save-record',
  get_tts_token: '/api/v3/ai-lesson-companion/get-flowing-speech-token',

  // Lesson configuration and meetings
  get_lesson_config: '/api/v3/classroom/lesson-config',
  start_interactive: '/api/v3/lesson/meeting/interactive',
  end_interactive: '/api/v3/lesson/meeting/interactive/cancel',
  get_meeting_config: '/api/v3/lesson/meeting/get-config',
  join_meeting: '/api/v3/lesson/meeting/join',
  leave_meeting: '/api/v3/lesson/meeting/leave',
  manage_device: '/api/v3/lesson/meeting/device',
  start_share: '/api/v3/lesson/meeting/share',
  end_share: '/api/v3/lesson/meeting/share/cancel',
  get_talk_list: '/api/v3/lesson/meeting/talk-list',
  get_member_list: '/api/v3/lesson/meeting/member-list',
  forbidden_speech: '/api/v3/lesson/meeting/forbidden-speech/ops',
  get_speech_state: '/api/v3/lesson/meeting/forbidden-speech/state',
  forbidden_share_screen: '/api/v3/lesson/meeting/forbidden-share-screen/ops',
  end_meeting: '/api/v3/lesson/meeting/tencent/end',
  check_bind: '/api/v3/lesson/meeting/tencent/check-bind',
  get_meet_invitation: '/api/v3/lesson/meeting/tencent/meeting-info',
  get_meet_detail: '/api/v3/lesson/meeting/tencent/meeting-detail',

  // Danmu and student posts
  send_danmu: '/api/v3/lesson/danmu/send',
  add_tougao: '/api/v3/lesson/tougao/add',
  get_tougao_list: '/api/v3/lesson/tougao/list',
  delete_tougao: '/api/v3/lesson/tougao/delete',
  get_danmu_list: '/api/v3/lesson/danmu/lesson/get',

  // Usage tracking
  track: '/video-log/log/track/',

  /** Home, sign-in settings and scheduling */
  index: {
    classroom_basic_info: '/api/v3/classroom/basic-info',
    lesson_checkin: '/api/v3/lesson/checkin',
    classroom_drop_down: '/api/v3/classroom/drop-down',
    classroom_on_lesson: '/api/v3/classroom/on-lesson',
    classroom_create: '/api/v3/classroom/create',
    add_lesson: '/api/v3/lesson/add',
    user_config: '/api/v3/user/config',
    update_config: '/api/v3/user/update-config',
    on_lesson_courses: '/v/course_meta/on_lesson_courses',
    language_config: '/api/v3/user/language-config',
    update_language: '/api/v3/user/update-language',
    get_sso_token: '/v/course_meta/get_sso_token',
    get_chapter_options: '/api/classroom_course_chapter',
    reservation_list: '/api/v3/reservation/lesson/list',
    reservation_detail: '/api/v3/reservation/lesson/detail',
    reservation_change: '/api/v3/reservation/lesson/change',
    reservation_cancel: '/api/v3/reservation/lesson/cancel',
    reserve_lesson_status: '/api/v3/reservation/lesson/reserve-lesson-status',
    get_message_push: '/c27/online_courseware/lmr/system_message/',
    message_exposure: '/c27/online_courseware/lmr/system_message/{id}/exposure/',
    message_hits: '/c27/online_courseware/lmr/system_message/{id}/hits/',
  },

  /** The lesson as the teacher runs it */
  teacher: {
    get_lesson: '/api/v3/lesson/basic-info',
    end_lesson: '/api/v3/lesson/end',
    end_old_lesson: '/api/end_lesson',
    get_checkin_list: '/api/v3/lesson/checkin-list',
    get_uncheckin_list: '/api/v3/lesson/uncheckin-list',
    get_invitation: '/api/v3/lesson/get-invitation',
    get_dynamic_invitation: '/api/v3/lesson/fetch-dynamic-invitation',
    get_presentation: '/api/v3/lesson/presentation/fetch',
    search_member: '/api/v3/lesson/search-member',
    get_live_params: '/api/v3/lesson/live/get-params',
    start_live: '/api/v3/lesson/live/start-live',
    create_rtmp: '/api/v3/lesson/live/create-rtmp',
    stop_live: '/api/v3/lesson/live/stop-live',
    get_live_layout: '/api/v3/lesson/live/config',
    get_live_new_params: '/api/v3/lesson/live/new/get-params',
    get_live_params_after_class: '/api/v3/lesson/live/new/get-params-after-class',
    get_live_push_url: '/api/v3/lesson/live/new/push-url',
    new_start_live: '/api/v3/lesson/live/new/start-live',
    new_stop_live: '/api/v3/lesson/live/new/stop-live',
    send_lesson_notify: '/api/v3/lesson/start-lesson-notify',
    tougao_list: '/api/v3/lesson/tougao/list',
    create_presentation: '/api/v3/lesson/presentation/new',
    update_slides: '/api/v3/lesson/presentation/update-slides',
    change_slides: '/api/v3/lesson/presentation/change',
    clean_danmu_wordcloud: '/api/v3/lesson/danmu/wordcloud/clean',
    generating_danmu_wordcloud: '/api/v3/lesson/danmu/wordcloud/list',
    get_danmu_wordcloud_detail: '/api/v3/lesson/danmu/wordcloud/detail',
    generating_tougao_wordcloud: '/api/v3/lesson/tougao/wordcloud',
    get_tougao_wordcloud_detail: '/api/v3/lesson/tougao/wordcloud/detail',
    share_screenshot: '/api/v3/lesson/share/screenshot',
    get_video_info: '/api/OVVideoInfo',
    quiz_statistics: '/api/v3/lesson/quiz/lesson_quiz_results',
    quiz_finish: '/api/v3/lesson/quiz/finish',
    get_paper_list: '/api/v3/lesson/quiz/list',
    paper_publish: '/api/v3/lesson/quiz/publish',
    paper_dir: '/api/v3/lesson/quiz/dir',
    get_presentation_tag: '/api/v3/lesson/tag/lesson/teacher',
    get_classroom_group_list: '/group/get_classroom_group_list/',
    create_board: '/api/v3/lesson/share/create_board_cover',
    save_board_cover: '/api/v3/lesson/share/save_board_cover',
    get_own_collections: '/v/cards/own_collections',
    get_cards_info: '/api/web_lesson/collection_info/',
    change_lesson_name: '/api/v3/lesson/change-lesson-name',
    get_university: '/api/v3/lesson/university-info',
    get_push_url: '/api/v3/lesson/live/new-live-push-url',
    use_push_url: '/api/v3/lesson/live/use-live-push-url',
    create_oss_push_url: '/api/v3/lesson/meeting/create-oss-live-channel',
    save_presentation_oss_path: '/api/v3/lesson/presentation/saveOssPath',
    get_all_students: '/api/v3/lesson/query-student-list',
    update_ai_agent: '/api/v3/lesson/update-ai-agent',
    send_ai_task: '/api/v3/lesson/ai-task/send',
    stop_ai_task: '/api/v3/lesson/ai-task/stop',
    get_ai_task_list: '/api/v3/lesson/ai-task/list',
    get_ai_task_student_list: '/api/v3/lesson/ai-task/student-list',
    get_ai_task_student_detail: '/api/v3/lesson/ai-task/student-detail',
  },

  /** The lesson as a student takes it */
  student: {
    get_basic_info: '/api/v3/lesson/basic-info',
    answer_problem: '/api/v3/lesson/problem/answer',
    retry_answer_problem: '/api/v3/lesson/problem/retry',
    get_presentation: '/api/v3/lesson/presentation/fetch',
    post_tag: '/api/v3/lesson/tag',
    get_lesson_tag: '/api/v3/lesson/tag/lesson',
    get_tougao: '/api/v3/lesson/tougao/detail',
    get_tougao_by_index: '/api/v3/lesson/tougao/detail/index',
    get_subj_result: '/api/v3/lesson/problem/subj-result',
    get_problem_answer: '/api/v3/lesson/problem/fetch-answer',
    get_live_info: '/api/v3/lesson/live/get-info',
    get_redenvelope: '/api/v3/lesson/redenvelope/issue-list',
    heartbeat: '/video-log/heartbeat/',
    report_meeting: '/api/v3/lesson/meeting/report',
    get_quiz_status: '/api/v3/lesson/quiz/status',
    log_unified: '/video-log/log/unified/',
    get_group_info: '/v/lesson/lesson_group_info',
    get_group_status: '/api/v3/lesson/problem/group/subjective/status',
    get_team_detail: '/api/v3/group/team/detail',
    get_problem_review_detail: '/api/v3/lesson/review/get-problem-review-detail',
    submit_review_score: '/api/v3/lesson/review/submit-review-score',
    get_review_status_list: '/api/v3/lesson/review/status-list',
  },

  /** Problems and their results */
  problem: {
    finish: '/api/v3/lesson/problem/finish',
    unlock: '/api/v3/lesson/problem/unlock',
    delay: '/api/v3/lesson/problem/delay',
    problem_choice_detail: '/api/v3/lesson/problem/choice-detail',
    problem_blank_detail: '/api/v3/lesson/problem/blank-detail',
    problem_histogram: '/api/v3/lesson/problem/histogram',
    problem_subj_list: '/api/v3/lesson/problem/subj-list',
    subj_list_count: '/api/v3/lesson/problem/subj-list-count',
    problem_subj_result: '/api/v3/lesson/problem/subj-result',
    problem_wordcloud: '/api/v3/lesson/problem/wordcloud',
    problem_wordcloud_detail: '/api/v3/lesson/problem/wordcloud/detail',
    get_group_history_list: '/api/v3/lesson/problem/group/subjective/list',
    add_subj_remark: '/api/v3/vote-machine/add-subj-remark',
    dot_matrix_problem: '/v/dot_matrix/dot_matrix_problem',
  },

  /** Director schemes and recording */
  director: {
    get_template_list: '/api/v3/live/caster/templates',
    preview_template: '/api/v3/live/caster/template-detail',
    get_program_list: '/api/v3/live/caster/list',
    get_program_detail: '/api/v3/live/caster/detail',
    create_program: '/api/v3/live/caster/create',
    copy_program: '/api/v3/live/caster/copy',
    delete_program: '/api/v3/live/caster/delete',
    update_program: '/api/v3/live/caster/update',
    rename_program: '/api/v3/live/caster/rename',
    bind_classroom_program: '/api/v3/live/caster/bind-classroom',
    unbind_classroom_program: '/api/v3/live/caster/unbind-classroom',
    change_all_background: '/api/v3/live/caster/change-all-background',
    start_director: '/api/v3/live/caster/start',
    end_director: '/api/v3/live/caster/end',
    get_classroom_members: '/api/v3/live/caster/members',
    delete_slides: '/api/v3/live/caster/delete-slides',
    add_slide: '/api/v3/live/caster/add-slide',
    get_business_card: '/api/v3/live/caster/business-card',
    creat_business_card: '/api/v3/live/caster/business-card',
    get_invite_code: '/api/v3/live/caster/invite-code',
    add_guest: '/api/v3/live/caster/add-guest',
    remove_guest: '/api/v3/live/caster/remove-guest',
  },

  /** Decks and papers for the add-in */
  addin: {
    get_own_collections: '/v/cards/own_collections',
    change_directory: '/api/cop/change_directory',
    get_own_papers: '/v/quiz/own_papers',
    new_papers: '/api/new_paper',
    new_collection: '/api/new_collection',
  },

  /** The exercise library */
  exerciseLib: {
    library_root_catalog: '/c27/online_courseware/problem_library/library_root_catalog',
    get_all_instance_library_list: '/c27/online_courseware/problem_library/get_all_instance_library_list/',
    all_problem_list: '/c27/online_courseware/problem_library/all_problems_list',
    root_problems_list: '/c27/online_courseware/problem_library/root_problems_list',
    upper_folder_catalog: '/c27/online_courseware/problem_library/upper_folder_catalog',
    record_library_use: '/c27/online_courseware/problem_library/record_library_use/',
  },

  /** Digital pens */
  device: {
    get_dot_matrix_address_file_url: '/v/dot_matrix/get_dot_matrix_address_file_url',
    get_pen_user_info_list: '/v/dot_matrix/get_pen_user_info_list',
    answer_lesson_problem: '/api/v3/vote-machine/answer-lesson-problem',
    send_emoji: '/api/v3/vote-machine/send-emoji',
  },
})
