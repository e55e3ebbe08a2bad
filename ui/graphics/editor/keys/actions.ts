import { useEffect } from 'react'
import { createOffer } from '@/common/store'

export type GraphicAction = 'undo' | 'redo' | 'delete' | 'save'
type ActionSource = 'key' | 'menu'

/** One press may arrive as a key and as a choice of the menu. */
const ACTION_DEDUPE_MS = 400

let noted: { action: GraphicAction; source: ActionSource; at: number } | null = null
const handler = createOffer<(action: GraphicAction) => boolean>()

export const noteAction = (action: GraphicAction, source: ActionSource) => {
  noted = { action, source, at: Date.now() }
}

export const isDuplicateAction = (action: GraphicAction, source: ActionSource): boolean =>
  noted !== null &&
  noted.action === action &&
  noted.source !== source &&
  Date.now() - noted.at < ACTION_DEDUPE_MS

/** Answers whether anybody has taken it. */
export function handleAction(action: GraphicAction, source: ActionSource): boolean {
  if (isDuplicateAction(action, source)) return true
  if (!handler.get()?.(action)) return false
  noteAction(action, source)
  return true
}

/** Answers what takes the handler away again, unless another has replaced it. */
export const registerActionHandler = handler.offer

export function useActionHandler(own: (action: GraphicAction) => boolean) {
  useEffect(() => registerActionHandler(own), [own])
}
