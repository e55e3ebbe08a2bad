export * from './context'
export { keepEffectLists, storedEffectLists } from './effectLists'
export { isPointerDown, isPointerHeld } from './held'
export { lastingWork, stopLastingWork, useLastingWork, workOn } from './lasting'
