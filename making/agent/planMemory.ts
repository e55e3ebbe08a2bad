import { attempt } from '@/common/basics'
import type { AgentPlan } from './plan'

/** Whole plans by their message: stored chats keep them without their changes. */
const PLAN_REMEMBERED = new Map<string, AgentPlan>()

export function rememberPlan(messageId: string | null | undefined, plan: AgentPlan | null | undefined) {
  if (messageId && plan?.actions?.length) PLAN_REMEMBERED.set(messageId, plan)
}

export const recallPlan = <Stored extends Partial<AgentPlan>>(messageId: string, plan: Stored) =>
  plan?.actions?.length ? plan : (PLAN_REMEMBERED.get(messageId) ?? plan)

export const AGENT_REVIEW_KEY = 'videoeditor_agent_review'

/** Whether people see changes as a plan first; they do unless they switched it off. */
export function readAgentReviewMode(storage: Pick<Storage, 'getItem'> | undefined = globalThis.localStorage) {
  return attempt(() => storage?.getItem(AGENT_REVIEW_KEY) !== 'false', true)
}
