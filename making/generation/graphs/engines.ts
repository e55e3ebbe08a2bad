/*
 * Maps each local engine's id to the graph presets it can run, one per mode. The presets come
 * ready-made from the model files; this table just decides which engine offers which mode.
 */
import type { GraphPreset } from './graph'
import { hy15ImageToVideo, hy15TextToVideo } from './hunyuan'
import { ltx25FirstLastToVideo, ltx25ImageToVideo, ltx25SpeechToVideo, ltx25TextToVideo } from './ltx'
import { wan22SpeechToVideo } from './speech'
import {
  wan22ImageToVideo,
  wan22TextToVideo,
  wanImageToVideo,
  wanReferenceToVideo,
  wanTextToVideo,
} from './wan'
import {
  wan22b14FirstLastToVideo,
  wan22b14FirstLastToVideoMotion,
  wan22b14ImageToVideo,
  wan22b14ImageToVideoMotion,
  wan22b14TextToVideo,
  wan22b14TextToVideoMotion,
} from './wan14b'

/** From text, a first frame, a first and a last one, a reference picture, or a picture that speaks. */
export type PlainMode = 't2v' | 'i2v' | 'flf' | 'r2v' | 's2v'
type MotionMode = 't2vMotion' | 'i2vMotion' | 'flfMotion'

/**
 * Text to video is the one mode that an engine must have; for the others a caller has to check
 * that the preset is there.
 */
export type EngineModes = { t2v: GraphPreset } & Partial<Record<PlainMode | MotionMode, GraphPreset>>

/**
 * Kept apart because two engines share it: the speech engine spreads these six modes and adds s2v.
 */
const wan14b = {
  t2v: wan22b14TextToVideo,
  i2v: wan22b14ImageToVideo,
  flf: wan22b14FirstLastToVideo,
  t2vMotion: wan22b14TextToVideoMotion,
  i2vMotion: wan22b14ImageToVideoMotion,
  flfMotion: wan22b14FirstLastToVideoMotion,
}

/**
 * The keys are plain strings, so an unknown id passes the type check and gives undefined at run
 * time.
 */
export const ENGINE_GRAPHS: Readonly<Record<string, EngineModes>> = {
  'wan-vace-1.3b-local': { t2v: wanTextToVideo, i2v: wanImageToVideo, r2v: wanReferenceToVideo },
  'wan-2.2-5b-local': { t2v: wan22TextToVideo, i2v: wan22ImageToVideo },
  'wan-2.2-14b-local': wan14b,
  'wan-2.2-s2v-local': { ...wan14b, s2v: wan22SpeechToVideo },
  'hunyuan-1.5-local': { t2v: hy15TextToVideo, i2v: hy15ImageToVideo },
  'ltx-2.5-local': {
    t2v: ltx25TextToVideo,
    i2v: ltx25ImageToVideo,
    flf: ltx25FirstLastToVideo,
    s2v: ltx25SpeechToVideo,
  },
}
