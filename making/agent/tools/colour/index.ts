/*
 * Gathers the setColor, applyLook and applyLut tools into one read-only list.
 */
import type { AgentTool } from '../../types'
import { applyLook } from './look'
import { applyLut } from './lut'
import { setColor } from './setColor'

export const colourTools: readonly AgentTool[] = [setColor, applyLook, applyLut]
