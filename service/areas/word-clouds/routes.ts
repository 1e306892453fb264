/*
 * Gives teaching calls the word counts of a lesson's danmu, posts and short answers. Each source
 * has a route that counts words and another that lists the texts containing a given word. The
 * counts come from whole words, the lists from a plain substring search, so a list can be longer
 * than the count: art also finds start.
 */
import type { Router } from '../../core/router'
import { danmuOf } from '../danmu/danmu'
import type { Lesson } from '../lessons/lessons'
import { postRecord, postsOf } from '../posts/posts'
import { countedAnswers, sentProblem } from '../problems/problems'
import { countWords } from './words'

/**
 * An array as result marks an answer without text of its own, which is dropped; the routes below
 * read `content` from the rest.
 */
const shortAnswers = (lesson: Lesson, problemId: string) =>
  countedAnswers(sentProblem(lesson, problemId)).flatMap(({ result, ...answer }) =>
    Array.isArray(result) ? [] : [{ ...answer, result }],
  )

export function wordCloudRoutes(routes: Router): void {
  routes.teaching('POST', '/api/v3/lesson/danmu/wordcloud/clean', ({ lesson }) => {
    // Empties only the cloud's list and leaves the rest of the danmu state alone.
    danmuOf(lesson).inCloud = []
  })

  routes.teaching('GET', '/api/v3/lesson/danmu/wordcloud/list', ({ lesson }) => ({
    data: countWords(danmuOf(lesson).inCloud.map(({ message }) => message)),
  }))

  // Upper and lower case differ here as they do in the counts, where Force and force are two
  // words.
  routes.teaching('GET', '/api/v3/lesson/danmu/wordcloud/detail', ({ lesson, text }) =>
    danmuOf(lesson).inCloud.filter(({ message }) => message.includes(text('keyword'))),
  )

  routes.teaching('GET', '/api/v3/lesson/tougao/wordcloud', ({ lesson }) =>
    countWords(postsOf(lesson).map(({ content }) => content)),
  )

  routes.teaching('GET', '/api/v3/lesson/tougao/wordcloud/detail', ({ lesson, text }) =>
    postsOf(lesson)
      .filter(({ content }) => content.includes(text('word')))
      .map(postRecord),
  )

  routes.teaching('GET', '/api/v3/lesson/problem/wordcloud', ({ lesson, text }) =>
    countWords(shortAnswers(lesson, text('problem_id')).map(({ result }) => result.content)),
  )

  routes.teaching('GET', '/api/v3/lesson/problem/wordcloud/detail', ({ lesson, text }) => {
    // An answer given without a team gets is_team false and no team_name.
    const list = shortAnswers(lesson, text('problem_id'))
      .filter(({ result }) => result.content.includes(text('keyword')))
      .map(({ index, result, person, team, submittedAt }) => ({
        index,
        result: { content: result.content, pics: result.pics.map(({ pic }) => ({ pic })) },
        user: { name: person.name, avatar: person.avatar },
        is_team: Boolean(team),
        team_name: team?.name,
        createTime: submittedAt,
      }))
    return { count: list.length, list }
  })
}
