import {
  BALANCE,
  Balance,
  buildEffectChain,
  type ClipAudioEffects,
  effectMemory,
  hasAudioEffects,
  prepareEffects,
} from '@/ui/render/audio'
import { createMeter, getTrackBus, glide } from './graph'

/** How a sound is heard. */
export interface StripSettings {
  trackId: string
  /** Linear gain that its effects hear; above 1 louder than recorded. */
  volume: number
  /** Linear gain behind them. */
  level: number
  /** -1 left to 1 right. */
  pan: number
  effects?: ClipAudioEffects | null
}

/** Seconds after which echoes of a clip that is over are cut. */
const LONGEST_TAIL = 20

/** The way of one clip's sound, the same as in a film: volume → effects → pan → level → own meter → track. */
export class SoundStrip {
  readonly input: GainNode
  readonly balance: Balance
  readonly level: GainNode
  readonly analyser: AnalyserNode
  private chain: ReturnType<typeof buildEffectChain> | null = null
  private effects: ClipAudioEffects | null = null
  private builtFrom = ''
  private trackId: string | null = null
  private leaving: ReturnType<typeof setTimeout> | undefined
  private readonly wanted = { volume: 0, left: 1, right: 1, level: 0 }

  constructor(readonly context: AudioContext) {
    this.input = new GainNode(context, { gain: 0 })
    this.balance = new Balance(context)
    this.level = new GainNode(context, { gain: 0 })
    this.analyser = createMeter(context)
    this.input.connect(this.balance.input)
    this.balance.output.connect(this.level).connect(this.analyser)
  }

  /** Glides to new values; what stays the same costs nothing. */
  set({ trackId, volume, level, pan, effects = null }: StripSettings): void {
    this.join(trackId)
    this.setEffects(effects)
    const move = (key: keyof typeof this.wanted, parameter: AudioParam, value: number) => {
      if (this.wanted[key] !== value) glide(parameter, (this.wanted[key] = value), this.context)
    }
    move('volume', this.input.gain, volume)
    move('left', this.balance.left.gain, BALANCE.left(pan))
    move('right', this.balance.right.gain, BALANCE.right(pan))
    move('level', this.level.gain, level)
  }

  join(trackId: string): void {
    clearTimeout(this.leaving)
    if (this.trackId === trackId) return
    this.analyser.disconnect()
    const bus = getTrackBus(trackId)
    if (bus) this.analyser.connect(bus)
    this.trackId = trackId
  }

  setEffects(effects: ClipAudioEffects | null): void {
    if (effects === this.effects) return
    this.effects = effects
    const settings = hasAudioEffects(effects) ? JSON.stringify(effects) : ''
    if (settings === this.builtFrom) return
    this.builtFrom = settings
    void prepareEffects(this.context, effects).then(() => {
      if (this.builtFrom === settings) this.rebuild()
    })
  }

  private rebuild(): void {
    this.input.disconnect()
    for (const node of this.chain?.nodes ?? []) node.disconnect()
    this.chain = buildEffectChain(this.input, this.effects)
    this.chain.output.connect(this.balance.input)
  }

  /** Its clip is over: what still rings in the effects is heard to its end, as in a film. */
  leave(): void {
    clearTimeout(this.leaving)
    const tail = Math.min(LONGEST_TAIL, effectMemory(this.effects))
    if (tail > 0) this.leaving = setTimeout(() => this.disconnect(), tail * 1000)
    else this.disconnect()
  }

  disconnect(): void {
    this.analyser.disconnect()
    this.trackId = null
  }
}
