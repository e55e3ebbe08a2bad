import { type ActionType, actionWith, historyActionLabel } from '@/common/editing'

/** Changes without a line of their own carry their type; people read the history's name for it. */
export const readableChange = (line: string): string =>
  line.replace(/^[A-Z][A-Z_]+(?= \(\d+×\)$|$)/, (type) => historyActionLabel(actionWith(type as ActionType)))
