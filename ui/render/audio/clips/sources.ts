import { cleaningOf, readFrom, type SoundCleaning, soundSourceOf } from '@/common/audio'
import { getOrMake } from '@/common/basics'
import type { SegmentedClip } from '@/common/export'
import { toLocalMediaUrl } from '@/common/media/address'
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

async function decodeWhole(address: string, rate: number): Promise<SampleSource> {
  const response = await fetch(address)
  if (!response.ok) throw new Error(`audio fetch ${response.status} for ${address}`)
  if (Number(response.headers.get('Content-Length')) > LARGEST_WHOLE_FILE) {
    await response.body?.cancel()
    throw new Error('Ton konnte nicht extrahiert werden')
  }
  const context = new OfflineAudioContext(2, 1, rate)
  return sourceOfBuffer(await inStereo(await context.decodeAudioData(await response.arrayBuffer())))
}

/** Surround sound has its voices on a channel of their own, which both sides share here. */
async function inStereo(buffer: AudioBuffer): Promise<AudioBuffer> {
  if (buffer.numberOfChannels <= 2) return buffer
  const context = new OfflineAudioContext(2, buffer.length, buffer.sampleRate)
  const source = new AudioBufferSourceNode(context, { buffer })
  source.connect(context.destination)
  source.start()
  return context.startRendering()
}

/** Speeds and pitches look a little ahead. */
const REST = 0.5

/** The stretch of a file that a clip plays, which begins with a second of its source. */
function stretchOf({ pieces }: PlannedSound, begins: number, cleaning: SoundCleaning | undefined) {
  const from = readFrom(Math.min(...pieces.map(({ source }) => source)) - begins, cleaning)
  const ends = pieces.map(({ source, rate, start, end }) => source + (end - start) * rate)
  return { from, length: Math.max(...ends) - begins - from + REST }
}

/** Lets the host write a stretch of a file's sound into a WAV file, and answers its path. */
export async function extractSound(
  api: NonNullable<typeof globalThis.desktopApi>['ffmpegEncodeAPI'],
  span: { filePath: string; sourceIn: number; duration: number; cleaning?: SoundCleaning },
  sampleRate: number,
): Promise<string> {
  const options = { sampleRate, channels: 2, isFloat: true }
  const answer = await api.extractTimelineAudio([{ ...span, startTime: 0 }], options)
  if (!answer.success) throw new Error(answer.error || 'Ton konnte nicht extrahiert werden')
  return answer.path
}

export interface SoundFiles {
  readonly rate: number
  /** A file on the disk; `from` and `length` tell in seconds what a clip needs of it. */
  openFile(path: string, from: number, length: number, cleaning?: SoundCleaning): Promise<ClipSource>
  /** Whatever else has an address. */
  openAddress(address: string): Promise<SampleSource>
}

/** For films: each stretch is cut out once, whole, and shared by the clips that play it. */
export class ExtractedSounds implements SoundFiles {
  private readonly opened = new Map<string, Promise<SampleSource>>()
  private readonly written: string[] = []

  constructor(readonly rate: number) {}

  /** Takes back the files that were written; nothing can be read any more. */
  async close(): Promise<void> {
    for (const path of this.written.splice(0))
      await globalThis.desktopApi?.fs.deleteTemp(path).catch(() => {})
  }

  async openFile(
    filePath: string,
    sourceIn: number,
    duration: number,
    cleaning?: SoundCleaning,
  ): Promise<ClipSource> {
    const span = { filePath, sourceIn, duration, cleaning }
    const api = globalThis.desktopApi!.ffmpegEncodeAPI
    const samples = await getOrMake(this.opened, JSON.stringify(span), async () => {
      const path = await extractSound(api, span, this.rate)
      this.written.push(path)
      return openWav(toLocalMediaUrl(path)!)
    })
    return { samples, begins: sourceIn }
  }

  openAddress = (address: string) => getOrMake(this.opened, address, () => decodeWhole(address, this.rate))
}

export async function openClip(files: SoundFiles, sound: PlannedSound): Promise<ClipSource> {
  const { clip } = sound
  if (clip.isToneGenerator) return { samples: toneSource(clip.toneParams, files.rate), begins: 0 }
  const { audioSegment } = clip as SegmentedClip
  if (audioSegment && 'url' in audioSegment)
    return { samples: await openWav(audioSegment.url), begins: audioSegment.offset }
  const { path, address, begins } = soundSourceOf(clip, sound.media)
  const cleaning = cleaningOf(clip, begins)
  if (path && globalThis.desktopApi) {
    const { from, length } = stretchOf(sound, begins, cleaning)
    const file = await files.openFile(path, from, length, cleaning)
    return { ...file, begins: file.begins + begins }
  }
  if (!address) throw new Error('Die Tondatei fehlt')
  if (cleaning) throw new Error('Der Ton lässt sich nicht bereinigen')
  return { samples: await files.openAddress(toLocalMediaUrl(address)!), begins }
}
