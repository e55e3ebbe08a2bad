export * from './context'
export { keepEffectLists, storedEffectLists } from './effectLists'
export { isPointerHeld } from './held'
