export { markUndone, pickUndoCard, type TurnChangesCard, turnChangesCard } from './cards'
export { runWithTurnUndo } from './run'
export { takeTurnSnapshot } from './snapshot'
export { type UndoOutcome, undoTurnCard } from './undo'
