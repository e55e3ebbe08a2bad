/** Groups of clip settings that the export turns into filters. Strengths are percent, missing ones are 0. */

interface Switch {
  enabled?: boolean
}

export const DEFAULT_ENHANCE = { intensity: 50, sharpness: 30, clarity: 50 }

/** Among the settings of the quality, tools note what they have made. */
export const isToolNote = (name: string) => /^ai[A-Z]/.test(name)

/** `props.quality` */
export interface QualitySettings {
  stabilize?: Switch
  enhance?: Switch & Partial<typeof DEFAULT_ENHANCE>
  denoise?: Switch & { strength?: number; preserveDetail?: number }
  lighting?: Switch & { autoExposure?: boolean; exposure?: number; highlights?: number; shadows?: number }
  autoReframe?: AutoReframe
  deflicker?: Switch & { frameRange?: number; mode?: 'auto' | '50hz' | '60hz' }
}

export interface AutoReframe extends Switch {
  /** Of the picture itself, however it is turned. */
  targetAspect?: '16:9' | '9:16' | '1:1' | '4:5' | '5:4'
  /** Share of the cut that stays, 80 unless set. */
  safeZone?: number
  focusPoint?: 'center' | 'face' | 'motion'
  /** What stays in the middle, by the time of the source; percent of the picture. */
  focusPath?: { time: number; x: number; y: number }[]
}

/** `props.fineTuning` */
export interface FineTuningSettings {
  retouch?: Switch & {
    face?: { smoothing?: number; brighten?: number; eyeEnhance?: number }
    body?: { smoothing?: number }
    hair?: { smoothing?: number; shine?: number }
  }
  motionBlur?: Switch & { segments?: MotionBlurSegment[] }
}

/** Smear in canvas pixels over seconds from the clip's start. */
interface MotionBlurSegment {
  smearX: number
  smearY: number
  tStart: number
  tEnd: number
}
