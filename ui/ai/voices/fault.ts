export type SpeechFaultCode = 'unreachable' | 'missing' | 'unsupported' | 'failed' | 'quota' | 'auth'

/** A line that was not spoken; the code tells whether another attempt makes sense. */
export class VoiceFault extends Error {
  override readonly name = 'VoiceFault'
  constructor(
    message: string,
    readonly faultCode?: SpeechFaultCode,
  ) {
    super(message)
  }
}

/** Spoken sound, with what its engine said about it. */
export interface SpeechAudio extends Blob {
  model?: string
  durationS?: number
  device?: string
  converted?: boolean
  convertError?: string
  speed?: number
  speedError?: string
}

type Data = Uint8Array | readonly number[] | null | undefined

export const speechAudio = (data: Data, type: string, facts: Omit<SpeechAudio, keyof Blob>): SpeechAudio =>
  Object.assign(new Blob([new Uint8Array(data ?? [])], { type }), facts)
