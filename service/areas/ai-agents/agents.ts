/*
 * Keeps a list of agents for each world and answers questions about it. What a person may use goes
 * through `agentsFor`, which filters by the person ids in `users`; `findAgent` builds on it.
 * Capabilities and quick commands are looked up across all agents of the world, whoever asks.
 */
import { AgentCategory } from '@/shared/ai-constants'
import type { AgentConfig, CommandPromptTeam } from '@/shared/records/ai'
import type { Id } from '@/shared/records/id'
import { refusal, ServiceError } from '../../core/errors'
import { perWorld } from '../../core/state'
import type { World } from '../../core/world'
import type { Person } from '../people/people'

export interface Capability {
  id: number
  category: AgentCategory
  promptTeams: CommandPromptTeam[]
  config: AgentConfig
}

export interface Agent {
  id: number
  name: string
  desc: string
  /** What it was made for; it can be used for the others too. */
  category: AgentCategory
  capabilities: Capability[]
  /** Person ids of the teachers who may use it. */
  users: Set<number>
}

export const agentsOf = perWorld((): Agent[] => [])

export const agentsFor = (world: World, person: Person): Agent[] =>
  agentsOf(world).filter(({ users }) => users.has(person.id))

/**
 * An undefined id, an unknown one and an agent that the person may not use all end in the same
 * refusal, so callers need no check for a missing agent.
 */
export function findAgent(world: World, person: Person, id: number | undefined): Agent {
  const agent = agentsFor(world, person).find(one => one.id === id)
  if (!agent) throw new ServiceError(refusal.notAllowed, '没有权限使用该智能体')
  return agent
}

export const allCapabilities = (world: World): Capability[] =>
  agentsOf(world).flatMap(({ capabilities }) => capabilities)

/** A quick command by its id. */
export const findPrompt = (world: World, id: Id) =>
  allCapabilities(world)
    .flatMap(({ promptTeams }) => promptTeams)
    .flatMap(({ prompts }) => prompts)
    .find(prompt => String(prompt.id) === String(id))
