import type { AgentTool } from '../../types'
import { listState } from '../state'
import { addClip } from './addClip'
import { clipTools } from './clips'
import { projectTools } from './project'

export const coreTools: readonly AgentTool[] = [listState, addClip, ...clipTools, ...projectTools]
