/*
 * Joins the state listing with the clip, transition and project tools into one read-only list, in
 * fixed order.
 */
import type { AgentTool } from '../../types'
import { listState } from '../state'
import { addClip } from './addClip'
import { clipTools } from './clips'
import { projectTools } from './project'
import { setTransition } from './transition'

export const coreTools: readonly AgentTool[] = [
  listState,
  addClip,
  ...clipTools,
  setTransition,
  ...projectTools,
]
