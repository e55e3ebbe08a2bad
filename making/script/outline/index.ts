import type { OutlineRow } from '../words/sceneRows'

export * from './cast'
export * from './characterDetail'
export * from './counts'
export * from './sceneChecks'
export * from './systemPrompt'
export * from './userPrompt'

/** The plan of a video, as it is handed to whoever writes its words. */
export interface Outline {
  title: string
  logline: string
  spine: Record<string, unknown> | null
  rows: OutlineRow[]
}
