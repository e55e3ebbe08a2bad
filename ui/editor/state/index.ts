export * from './context'
export { keepEffectLists, storedEffectLists } from './effectLists'
