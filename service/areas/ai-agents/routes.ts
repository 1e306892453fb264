/*
 * Presents the world's agents in the shapes that the client expects, and records what people think
 * of replies. The listing routes only read and rename fields, going from agent to capability to
 * prompt team to prompt. A like is written onto the stored reply itself, while detailed feedback
 * goes into a separate map under the reply's id. Both writes first find the reply through
 * findReply, so a person can rate only replies in their own conversations.
 */
import type { ReplyFeedback } from '@/shared/endpoints/ai-agents'
import { deployment } from '@/shared/deployment'
import { ossBucket } from '../../core/address'
import type { Router } from '../../core/router'
import { secret } from '../../core/world'
import { agentsFor, agentsOf, findAgent } from './agents'
import { feedbackOf, findReply } from './conversations'

const feedbackPath = '/c27/online_courseware/lmr/ai_qa/{agent_id}'

/** Agents with their quick commands, feedback on replies, and what a teacher needs before the first chat. */
export function agentRoutes(routes: Router): void {
  routes.signedIn('GET', '/c27/online_courseware/lmr/agent/', ({ world, person }) => ({
    results: agentsFor(world, person).map(({ id, name, category, desc }) => ({
      id,
      name,
      university_id: world.university.id,
      category,
      level: 1,
      desc,
      provider: '',
      appid_list: [],
    })),
  }))

  routes.signedIn('GET', '/c27/online_courseware/lmr/agent/{id}/capability/', ({ world, person, number }) =>
    findAgent(world, person, number('id')).capabilities.map(({ id, category, promptTeams, config }) => ({
      id,
      category,
      cards_prompt_list: promptTeams,
      extra_info: config,
    })),
  )

  // Lists the world's agents without filtering them by person; the flag tells whether this person
  // is among an agent's users.
  routes.signedIn('GET', '/c27/online_courseware/lmr/agent/category_permission/', ({ world, person }) => ({
    results: agentsOf(world).map(({ id, name, category, users }) => ({
      agent_id: id,
      agent_name: name,
      university_id: world.university.id,
      level: 1,
      category,
      has_permission: users.has(person.id),
    })),
  }))

  routes.signedIn('GET', '/c27/online_courseware/agent/prompt/category_teams/', call => {
    const { capabilities } = findAgent(call.world, call.person, call.number('agent_id'))
    const capability = capabilities.find(({ category }) => category === call.number('category'))
    const teams = capability?.promptTeams ?? []
    // An unknown category is no error: it gives the id 0 and an empty list of teams.
    return { id: capability?.id ?? 0, teams: teams.map(team => ({ id: team.team_id, name: team.team_name })) }
  })

  routes.signedIn('GET', '/c27/online_courseware/agent/prompt/', ({ world, person, number }) => {
    const { capabilities } = findAgent(world, person, number('agent_id'))
    const capability = capabilities.find(({ id }) => id === number('capability_id'))
    // A capability or team that isn't found leads to an empty page with a count of 0.
    const team = capability?.promptTeams.find(({ team_id }) => team_id === number('team_id'))
    const [page, size] = [number('page') ?? 1, number('page_size') ?? 20]
    const prompts = team?.prompts ?? []
    // Pages start at 1, so page 2 of size 20 takes the indexes 20 to 39. The intro is the prompt
    // without its square brackets: 请推导[公式名称]。 reads 请推导公式名称。
    const results = prompts.slice((page - 1) * size, page * size).map(({ id, short_name, prompt }) => ({
      id,
      title: short_name,
      intro: prompt.replace(/[[\]]/g, ''),
      prompt,
    }))
    // The count covers the whole team, not just this page.
    return { count: prompts.length, results }
  })

  routes.signedIn('POST', `${feedbackPath}/like/feedback/`, ({ world, person, number }) => {
    // Any number is reduced to its sign, so 5 is stored as 1, and a missing one as 0, which clears
    // the rating.
    findReply(world, person, number('answer_record_id')).is_like = Math.sign(number('is_like') ?? 0) as
      -1 | 0 | 1
  })

  routes.signedIn(
    'GET',
    `${feedbackPath}/step/feedback/detail/`,
    ({ world, number }) => feedbackOf(world).get(number('answer_record_id') ?? 0) ?? null,
  )

  routes.signedIn('POST', `${feedbackPath}/step/feedback/?university_id={university_id}`, call => {
    const { id } = findReply(call.world, call.person, call.number('answer_record_id'))
    const feedback: ReplyFeedback = {
      feed_tags: call.request.fields.feed_tags as number[],
      content: call.text('content'),
      user_answer: call.text('user_answer'),
    }
    const all = feedbackOf(call.world)
    // This must be asked before the entry is set, because afterwards it would exist in either
    // case. The first feedback on a reply answers 201; a later one replaces it with the usual
    // status.
    if (!all.has(Number(id))) call.status = 201
    // Map keys are compared without conversion, so the id must be a number here, as it is where
    // the detail is read.
    all.set(Number(id), feedback)
    return feedback
  })

  routes.signedIn('GET', '/pc/oss_sts_token/ai_conversation/', ({ service, person }) => {
    const UploadDir = `ai_conversation/${person.id}`
    // The token is issued for 3600 and for the person's folder with a closing slash. Without the
    // slash, the folder of person 1 would also be the beginning of that of person 12.
    const SecurityToken = service.storage.issueToken(ossBucket, 3600, `${UploadDir}/`)
    const keys = { AccessKeyId: `STS.${secret()}`, AccessKeySecret: secret() }
    return {
      cdn_host: deployment.objectStorage.public.replace(/\/$/, ''),
      credentials: { ...keys, SecurityToken, BucketName: ossBucket, UploadDir },
    }
  })

  routes.signedIn('GET', '/v/course_meta/user_info', ({ person }) => ({
    user_profile: { phone_number: person.phone },
  }))
}
