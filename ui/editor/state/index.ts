export * from './context'
export { currentProject } from './currentProject'
export { keepEffectLists, storedEffectLists } from './effectLists'
export { isPointerHeld } from './held'
