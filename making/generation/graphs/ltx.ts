import type { GraphPreset } from './graph'
import { type LtxFlags, ltxGraph } from './ltxGraph'

const LTX25_AUDIO_NEGATIVE = 'speech, talking, voices, mumbling, babble, whispering, singing, vocals'
export const LTX25_ID_LORA_STRENGTH = 1
export const LTX25_IDENTITY_SCALE = 3
export const LTX25_HOLD_STRENGTH = 0.6
export const LTX25_LAYOUT_STRENGTH = 1

const NEGATIVE = 'pc game, console game, video game, cartoon, childish, ugly'

/** The middle of a clip, on the grid that the model's guides need. */
export const ltx25MidFrame = (frames?: number): number =>
  Math.max(1, Math.round(((frames || 121) - 1) / 2 / 8)) * 8

const preset = (flags: LtxFlags): GraphPreset => ({
  template: ltxGraph(flags),
  FPS: 24,
  FRAME_GRID: 8,
  SHORT_EDGE: 704,
  SIZES: { '16:9': { width: 1280, height: 704 }, '9:16': { width: 704, height: 1280 } },
  SIZES_LOW: { '16:9': { width: 1024, height: 576 }, '9:16': { width: 576, height: 1024 } },
  // The schedules are part of the graph; these only fill what every job has.
  DEFAULT_STEPS: 8,
  DEFAULT_CFG: 1,
  // A clip that nobody speaks in must not mumble.
  DEFAULT_NEGATIVE: flags.voice || flags.speaks ? NEGATIVE : `${NEGATIVE}, ${LTX25_AUDIO_NEGATIVE}`,
  MIME: 'video/mp4',
  MODEL_SET: 'ltx',
})

export const ltx25TextToVideo = preset({})
export const ltx25ImageToVideo = preset({ start: true })
export const ltx25FirstLastToVideo = preset({ start: true, end: true })
export const ltx25SpeechToVideo = preset({ start: true, voice: true })

/** Any other combination. */
export const ltx25Preset = (flags: Omit<LtxFlags, 'voice'>): GraphPreset => preset(flags)
