export * from './context'
export { currentProject } from './currentProject'
export { keepEffectLists, storedEffectLists } from './effectLists'
export { isPointerDown, isPointerHeld } from './held'
