export type { Research } from './research'
export { wantsNoWords } from './silent'
export type { StoryContext } from './storyContext'
export * from './write'
