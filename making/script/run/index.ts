export type { Research } from './research'
export type { StoryContext } from './storyContext'
export * from './write'
