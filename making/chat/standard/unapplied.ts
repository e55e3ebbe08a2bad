import type { ChatMessage } from '../messages'
import { lastRequest } from '../notes'

/** Requests that somebody may still mean, beside the new one. */
const LATEST = 3
const FATES = {
  discarded: 'the user rejected them',
  stale: 'they no longer fitted the timeline',
} as const

/** Changes that were only prepared: in its own words of before, the model has made them. */
export function unappliedNote(messages: readonly ChatMessage[]): string | null {
  const requests = messages.flatMap(({ role }, at) => (role === 'user' ? [at] : []))
  const first = requests.at(-LATEST - 1) ?? 0
  const lines = messages.flatMap((message, at) => {
    if (at < first || message.role !== 'review_plan' || message.decision === 'applied') return []
    const asked = lastRequest(messages.slice(0, at))?.text ?? ''
    const steps = message.plan.steps.map(({ label }) => label).join('; ')
    const fate = message.decision ? FATES[message.decision] : 'the user has not accepted them yet'
    return [`- "${asked}" (${steps}): ${fate}`]
  })
  if (lines.length === 0) return null
  return [
    'What you prepared for these requests is NOT in the project, and the clips it would have made do not exist:',
    ...lines,
    'When the new request changes or corrects any of it, prepare that again as the user wants it now. Else leave it.',
  ].join('\n')
}
