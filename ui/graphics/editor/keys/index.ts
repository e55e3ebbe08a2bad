export { noteAction } from './actions'
export * from './shortcut'
export { useGraphicKeyboard } from './useGraphicKeyboard'
export { useKeyScopeShortcuts } from './useKeyScopeShortcuts'
