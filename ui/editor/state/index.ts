export * from './context'
export { keepEffectLists, storedEffectLists } from './effectLists'
export { isPointerDown, isPointerHeld } from './held'
