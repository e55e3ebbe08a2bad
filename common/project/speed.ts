export interface SpeedPoint {
  /** Place inside the clip on the timeline, 0 at its start, 1 at its end. */
  t: number
  /** Playback rate there. */
  v: number
}

export interface SpeedCurve {
  points: SpeedPoint[]
  easing?: 'smooth' | 'linear'
  /**
   * Of a cut or trimmed clip: the longer curve that it plays a part of, and from where to where. So its pictures stay,
   * and come back when the clip grows again. Past its ends a curve goes on at its last rate.
   */
  part?: { of: SpeedCurve; from: number; to: number }
}

type SpeedEffectType =
  | 'speed-ramp'
  | 'montage'
  | 'hero'
  | 'bullet-time'
  | 'flash-in'
  | 'flash-out'
  | 'slowmo'
  | 'stutter'
  | 'freeze-beat'

export interface SpeedEffect {
  type: SpeedEffectType | (string & {})
  stutterCount?: number
  freezeDuration?: number
}

export interface SpeedTransition {
  effectId: string
  intensity?: number
  durationMs?: number
}

export interface SpeedSettings {
  mode?: 'standard' | 'curve' | 'effect'
  /** 2 plays twice as fast; missing or 0 counts as 1. */
  rate?: number
  curve?: SpeedCurve
  effect?: SpeedEffect
  audio?: { keepPitch?: boolean }
  transition?: SpeedTransition | null
}
