import type { CraftAnswer } from '@/making/runs'

/** How a question's choice shall look, whichever it is and however it is named. */
export type SetOnCard = Pick<CraftAnswer, 'controls' | 'position'>

/** What somebody fills in before it is sent, by its card and field. */
export const drafts = new Map<string, unknown>()
