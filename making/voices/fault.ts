import { isMessage } from '@/common/media'

export type SpeechFaultCode = 'unreachable' | 'missing' | 'unsupported' | 'failed' | 'quota' | 'auth'

/** A line that was not spoken; the code tells whether another attempt makes sense. */
export class VoiceFault extends Error {
  override readonly name = 'VoiceFault'
  constructor(
    message: string,
    readonly faultCode?: SpeechFaultCode,
    /** Of the service's answer. */
    readonly status?: number,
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

/** The sound of an answer. An empty one is a failure, however glad the service was. */
export function soundOf(data: Data, type: string): Blob {
  const bytes = new Uint8Array(data ?? [])
  if (isMessage(bytes)) throw new VoiceFault('Die Antwort des Dienstes enthielt keinen Ton.', 'failed')
  return new Blob([bytes], { type })
}

export const speechAudio = (data: Data, type: string, facts: Omit<SpeechAudio, keyof Blob>): SpeechAudio =>
  Object.assign(soundOf(data, type), facts)

/** Has an engine leave the memory; one that isn't there has nothing to leave. */
export const unloaded = async (engine?: { unload(): Promise<object> }): Promise<object> =>
  (await engine?.unload().catch(() => null)) ?? { unloaded: [] }
