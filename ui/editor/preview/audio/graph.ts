import { getOrMake, mayFail } from '@/common/basics'

/**
 * The one audio graph of the page. Every sound of the preview runs
 * source → own gain → pan → own meter → track bus → master meter → master gain → output.
 */
interface Master {
  context: AudioContext
  analyser: AnalyserNode
  /** Left and right. */
  sides: AnalyserNode[]
  gain: GainNode
  buses: Map<string, GainNode>
}

/** That of films, so that both sound alike. */
const SAMPLE_RATE = 48_000
/** As many as pass between two looks at a meter, so that no peak is missed. */
export const METER_SAMPLES = 2048
/** After so long without a sound the graph stands still, since it computes silence too. Waking it takes a moment. */
const RESTS_AFTER_MS = 60_000
/** Seconds in which a gain glides to its new value, so that nothing clicks. */
const GLIDE = 0.02

let master: Master | null = null
let masterGain = 1
let isHushed = false
let listeners = 0
let rest: ReturnType<typeof setTimeout> | undefined

export const createMeter = (context: BaseAudioContext): AnalyserNode =>
  new AnalyserNode(context, { fftSize: METER_SAMPLES })

function getMaster(): Master | null {
  if (master && master.context.state !== 'closed') return master
  return mayFail('[useAudioAnalyzer] Failed to create AudioContext:', () => {
    const context = new AudioContext({ latencyHint: 'interactive', sampleRate: SAMPLE_RATE })
    const analyser = createMeter(context)
    const gain = new GainNode(context, { gain: isHushed ? 0 : masterGain })
    analyser.connect(gain).connect(context.destination)
    const apart = new ChannelSplitterNode(context, { numberOfOutputs: 2 })
    const sides = [createMeter(context), createMeter(context)]
    analyser.connect(apart)
    for (const [side, meter] of sides.entries()) apart.connect(meter, side)
    master = { context, analyser, sides, gain, buses: new Map() }
    if (!listeners) void context.suspend()
    return master
  })
}

export const getSharedAudioContext = (): AudioContext | null => getMaster()?.context ?? null
export const getPreviewAudioContext = getSharedAudioContext
export const getMasterAnalyser = (): AnalyserNode | null => getMaster()?.analyser ?? null
export const getMasterSides = (): readonly AnalyserNode[] => getMaster()?.sides ?? []

/** Where the sounds of a track meet. */
export function getTrackBus(trackId: string): GainNode | null {
  const current = getMaster()
  if (!current) return null
  return getOrMake(current.buses, trackId, () => {
    const bus = new GainNode(current.context)
    bus.connect(current.analyser)
    return bus
  })
}

export function glide(parameter: AudioParam, value: number, context: BaseAudioContext) {
  parameter.setTargetAtTime(value, context.currentTime, GLIDE)
}

function applyGain() {
  if (master && master.context.state !== 'closed')
    glide(master.gain.gain, isHushed ? 0 : masterGain, master.context)
}

export function setMasterGain(value: number): void {
  masterGain = Number.isFinite(value) ? Math.max(0, value) : 1
  applyGain()
}

/** Keeps the film silent while something else is heard in its place. */
export function hushFilm(isOn: boolean): void {
  isHushed = isOn
  applyGain()
}

/** Lets the graph run until the answer is called. */
export function listen(): () => void {
  listeners++
  clearTimeout(rest)
  resumeAudio()
  let hasEnded = false
  return () => {
    if (hasEnded) return
    hasEnded = true
    if (--listeners === 0) rest = setTimeout(() => void master?.context.suspend(), RESTS_AFTER_MS)
  }
}

/** A page may not sound before its first click; playing asks again. */
export function resumeAudio(): void {
  const context = getSharedAudioContext()
  if (context?.state !== 'suspended') return
  context.resume().catch((error: Error) => console.warn('[useAudioAnalyzer] resume failed:', error.message))
}
