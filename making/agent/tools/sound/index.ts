import type { AgentTool } from '../../types'
import { applyDucking } from './ducking'
import { setLoudnessTarget } from './loudness'
import { setAudioRole } from './role'
import { setTrackAudio } from './track'

export const soundTools: readonly AgentTool[] = [setAudioRole, applyDucking, setLoudnessTarget, setTrackAudio]
