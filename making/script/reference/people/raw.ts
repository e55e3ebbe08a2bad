import type { FaceView } from '../types'

/** Somebody in a film before it is known who they are. */
export interface RawPerson {
  /** As the analysis calls them. */
  label: string
  looks: string
  seen?: number
  shots?: number[]
  view?: FaceView | null
  /** Only their voice is known. */
  isHeardOnly?: boolean
}
