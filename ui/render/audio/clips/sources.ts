import type { SegmentedClip } from '@/common/export'
import { filePathOf, toLocalMediaUrl } from '@/common/media/address'
import type { PlannedSound } from '@/common/timeline'
import { openWav, type SampleSource, sourceOfBuffer } from './samples'
import { toneSource } from './tone'

/** A clip's sound, and the source time in seconds at which it begins. */
export interface ClipSource {
  samples: SampleSource
  begins: number
}

/** Files are decoded whole where nobody can cut them; beyond this they would fill the page. */
const LARGEST_WHOLE_FILE = 256 * 1024 ** 2

const isAddress = (text: string | null | undefined): text is string =>
  /^(https?|blob|data|local-media):/.test(text ?? '')

/** Where the sound of a clip without a cut of its own lies. */
function addressOf({ clip, media }: PlannedSound): string | null {
  const known = [clip.url, media?.url, clip.src].find(isAddress)
  return known ?? toLocalMediaUrl(media?.path ?? clip.path)
}

async function decodeWhole(address: string, rate: number): Promise<SampleSource> {
  const response = await fetch(address)
  if (!response.ok) throw new Error(`audio fetch ${response.status} for ${address}`)
  if (Number(response.headers.get('Content-Length')) > LARGEST_WHOLE_FILE) {
    await response.body?.cancel()
    throw new Error('Ton konnte nicht extrahiert werden')
  }
  const context = new OfflineAudioContext(2, 1, rate)
  return sourceOfBuffer(await context.decodeAudioData(await response.arrayBuffer()))
}

/** The stretch of the source that a clip plays, a little more at its end. */
function stretchOf({ pieces }: PlannedSound) {
  const from = Math.max(0, Math.min(...pieces.map(({ source }) => source)))
  const ends = pieces.map(({ source, rate, start, end }) => source + (end - start) * rate)
  return { from, length: Math.max(...ends) - from + 0.5 }
}

/** Opens the sounds of clips; those that play the same stretch share it. */
export class ClipSources {
  private readonly opened = new Map<string, Promise<SampleSource>>()

  constructor(readonly rate: number) {}

  async open(sound: PlannedSound): Promise<ClipSource> {
    const { clip } = sound
    if (clip.isToneGenerator) return { samples: toneSource(clip.toneParams, this.rate), begins: 0 }
    const { audioSegment } = clip as SegmentedClip
    if (audioSegment && 'url' in audioSegment)
      return {
        samples: await this.once(audioSegment.url, () => openWav(audioSegment.url)),
        begins: audioSegment.offset,
      }
    // A reversed copy begins where the clip's stretch does.
    const isReversed = clip.isReversed && clip.reversedMediaPath
    const copyBegins = isReversed ? (clip.reversedSourceIn ?? clip.inPoint ?? clip.sourceIn ?? 0) : 0
    const address = isReversed ? toLocalMediaUrl(clip.reversedMediaPath) : addressOf(sound)
    if (!address) throw new Error('Die Tondatei fehlt')
    const path = filePathOf(address)
    const api = globalThis.desktopApi?.ffmpegEncodeAPI
    if (!api || path === address)
      return { samples: await this.once(address, () => decodeWhole(address, this.rate)), begins: copyBegins }
    const { from, length } = stretchOf(sound)
    const span = { filePath: path, startTime: 0, sourceIn: Math.max(0, from - copyBegins), duration: length }
    return {
      samples: await this.once(JSON.stringify(span), async () => {
        const answer = await api.extractTimelineAudio([span], { sampleRate: this.rate, channels: 2 })
        if (!answer.success) throw new Error(answer.error || 'Ton konnte nicht extrahiert werden')
        return openWav(toLocalMediaUrl(answer.path)!)
      }),
      begins: from,
    }
  }

  private once(key: string, open: () => Promise<SampleSource>): Promise<SampleSource> {
    const known = this.opened.get(key) ?? open()
    this.opened.set(key, known)
    return known
  }
}
