/*
 * Gathers the effect tools into one list, with the lookup tool first.
 */
import type { AgentTool } from '../../types'
import { effectChanges } from './change'
import { keyframeEffect } from './keyframe'
import { listEffects } from './list'

export const effectTools: readonly AgentTool[] = [listEffects, ...effectChanges, keyframeEffect]
