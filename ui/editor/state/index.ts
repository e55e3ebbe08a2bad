export { currentProject } from '@/making/world/projects/currentProject'
export * from './context'
export { keepEffectLists, storedEffectLists } from './effectLists'
export { isPointerDown, isPointerHeld } from './held'
