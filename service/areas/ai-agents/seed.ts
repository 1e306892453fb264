/*
 * Fills a world with its agents, their capabilities and their prompts. The constants hold only
 * texts, grouped by team; seedAgents turns them into records and draws the ids on the way.
 * Arguments are evaluated first, so an agent's capabilities, teams and prompts get their ids
 * before the agent does.
 */
import { AgentCategory } from '@/shared/ai-constants'
import type { AgentConfig } from '@/shared/records/ai'
import type { World } from '../../core/world'
import { personNamed } from '../people/seed'
import { agentsOf, type Capability } from './agents'

/**
 * Square brackets in a prompt mark the parts to fill in; the prompt route strips them for the
 * intro.
 */
type Prompts = [shortName: string, prompt: string][]
type Teams = Record<string, Prompts>

const preparing: Teams = {
  备课: [
    ['写教案', '请为[课程名称]的“[知识点]”写一份教案，\n包括教学目标、重点难点和课堂活动。'],
    ['设计导入', '请为“[知识点]”设计一个[三分钟]的课堂导入。'],
    ['举例说明', '请用[三]个生活中的例子说明“[概念]”。'],
  ],
  出题: [
    ['出选择题', '请围绕“[知识点]”出[三]道单选题，并给出答案和解析。'],
    ['出讨论题', '请围绕“[话题]”出一道适合分组讨论的开放题。'],
    ['列公式', '请列出“[章节]”中的公式，并说明每个符号。'],
  ],
}

const lecturing: Teams = {
  讲解: [
    ['知识讲解', '请讲解“[知识点]”，并举一个例子。'],
    ['总结要点', '请用三句话总结刚才讲的内容。'],
  ],
  互动: [
    ['随堂提问', '请就“[知识点]”提出一个问题，让学生思考。'],
    ['辩论', '请为“[话题]”列出正反双方的观点。'],
  ],
}

const physics: Teams = {
  '': [
    ['推导公式', '请推导[公式名称]。'],
    ['设计实验', '请设计一个验证[定律]的实验。'],
  ],
}

export function seedAgents(world: World): void {
  const { PREPARATION_ASSISTANT, LECTURE_ASSISTANT, STUDY_COMPANION } = AgentCategory
  // The agents share this one set, so adding a person to it later would open all of them at once.
  const users = new Set(['林晓燕', '陈志远', 'Emma Clarke'].map(name => personNamed(world, name).id))

  // Ids are drawn on each call, so the same texts used for two capabilities become separate teams
  // and prompts.
  const capability = (category: AgentCategory, teams: Teams, config: AgentConfig = {}): Capability => ({
    id: world.newId(),
    category,
    config,
    promptTeams: Object.entries(teams).map(([team_name, prompts]) => ({
      team_id: world.newId(),
      team_name,
      prompts: prompts.map(([short_name, prompt]) => ({ id: world.newId(), short_name, prompt })),
    })),
  })

  const add = (name: string, category: AgentCategory, desc: string, capabilities: Capability[]) =>
    agentsOf(world).push({ id: world.newId(), name, category, desc, users, capabilities })

  add('备课助手', PREPARATION_ASSISTANT, '根据课件出题、写教案', [
    capability(PREPARATION_ASSISTANT, preparing),
    capability(LECTURE_ASSISTANT, lecturing),
    capability(STUDY_COMPANION, {}),
  ])
  add('授课助手', LECTURE_ASSISTANT, '听课堂、答提问、写小结', [
    capability(PREPARATION_ASSISTANT, {}),
    capability(LECTURE_ASSISTANT, lecturing, { name: 'Vesko' }),
  ])
  add('大学物理助教', LECTURE_ASSISTANT, '推导公式、设计实验', [
    capability(PREPARATION_ASSISTANT, physics),
    capability(LECTURE_ASSISTANT, physics, { name: '小理', voice_wake_up_words: '你好小理' }),
  ])
}
