import { useEffect } from 'react'

export type GraphicAction = 'undo' | 'redo' | 'delete' | 'save'
type ActionSource = 'key' | 'menu'

/** One press may arrive as a key and as a choice of the menu. */
const ACTION_DEDUPE_MS = 400

let noted: { action: GraphicAction; source: ActionSource; at: number } | null = null
let handler: ((action: GraphicAction) => boolean) | null = null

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
  if (!handler?.(action)) return false
  noteAction(action, source)
  return true
}

/** Answers what takes the handler away again, unless another has replaced it. */
export function registerActionHandler(own: (action: GraphicAction) => boolean): () => void {
  handler = own
  return () => {
    if (handler === own) handler = null
  }
}

export function useActionHandler(own: (action: GraphicAction) => boolean) {
  useEffect(() => registerActionHandler(own), [own])
}
