import { createMeter, getSharedAudioContext, getTrackBus, glide } from './graph'

/** The way of one media element through the audio graph. */
export interface ElementSound {
  context: AudioContext
  source: MediaElementAudioSourceNode
  gain: GainNode
  pan: StereoPannerNode
  analyser: AnalyserNode
  waveform: Uint8Array<ArrayBuffer>
  trackId: string | null
  level: number
  panning: number
}

/** An element can be given to the graph only once, so its nodes stay with it. */
const sounds = new WeakMap<HTMLMediaElement, ElementSound>()

export function connectMediaElementAnalyser(context: AudioContext, element: HTMLMediaElement): ElementSound {
  const known = sounds.get(element)
  if (known) return known
  const source = context.createMediaElementSource(element)
  const gain = new GainNode(context, { gain: 0 })
  const pan = new StereoPannerNode(context)
  const analyser = createMeter(context)
  source.connect(gain).connect(pan).connect(analyser)
  const waveform = new Uint8Array(analyser.fftSize)
  const sound = { context, source, gain, pan, analyser, waveform, trackId: null, level: 0, panning: 0 }
  sounds.set(element, sound)
  return sound
}

export const soundOfElement = (element: HTMLMediaElement) => sounds.get(element)

function soundFor(element: HTMLMediaElement): ElementSound | null {
  const context = getSharedAudioContext()
  if (!context) return null
  try {
    return connectMediaElementAnalyser(context, element)
  } catch (error) {
    console.warn('[PreviewPanel] Failed to create audio source for clip', error)
    return null
  }
}

export interface ElementLevel {
  trackId: string
  /** Linear; above 1 louder than recorded. */
  gain: number
  /** -1 left to 1 right. */
  pan: number
}

/** Sets how an element is heard. Without an audio graph only its own volume is left, up to 1. */
export function setElementLevel(element: HTMLMediaElement, { trackId, gain, pan }: ElementLevel): void {
  const sound = soundFor(element)
  if (!sound) {
    element.volume = Math.min(1, Math.max(0, gain))
    return
  }
  if (sound.trackId !== trackId) {
    sound.analyser.disconnect()
    const bus = getTrackBus(trackId)
    if (bus) sound.analyser.connect(bus)
    sound.trackId = trackId
  }
  if (sound.level !== gain) glide(sound.gain.gain, (sound.level = gain), sound.context)
  if (sound.panning !== pan) glide(sound.pan.pan, (sound.panning = pan), sound.context)
}

/** Takes an element out of the graph when its clip is gone. */
export function releaseElementSound(element: HTMLMediaElement): void {
  const sound = sounds.get(element)
  if (!sound) return
  for (const node of [sound.source, sound.gain, sound.pan, sound.analyser]) node.disconnect()
  // The element may be mounted again, as development builds do; it then finds its nodes and joins a bus anew.
  sound.source.connect(sound.gain).connect(sound.pan).connect(sound.analyser)
  sound.trackId = null
}
