export type { Research } from './research'
export * from './write'
