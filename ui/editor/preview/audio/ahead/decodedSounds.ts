/*
 * Hands out stereo samples of sound files at one sample rate, decoded in parts of ten seconds. A
 * read works out which parts it touches, takes them from the cache or has them decoded through a
 * temporary file, and copies the stretches together. The map's order doubles as the order of last
 * use, which decides what goes once the byte budget is exceeded. Decoding passes through a small
 * queue, and `isBusy` tells whether something waits in it.
 */
import { readFrom, type SoundCleaning } from '@/common/audio'
import { toLocalMediaUrl } from '@/common/media/address'
import { fileNow } from '@/host/bridge'
import {
  type ClipSource,
  extractSound,
  openWav,
  type SoundFiles,
  type Stereo,
  silence,
} from '@/ui/render/audio'

/** Source seconds that are decoded at once. Whole, so that the parts meet between two samples. */
const PART = 10
/** More at the end, so that the new sample rate finds what follows there. */
const REST = 0.05
const MOST_AT_ONCE = 2
/**
 * At 48 kHz a part takes 480,000 frames × 4 bytes × 2 sides = 3,840,000 bytes, so 69 parts fit, or
 * 11.5 minutes.
 */
const DECODED_AUDIO_BUDGET_BYTES = 256 * 1024 ** 2

interface HeardFile {
  filePath: string
  cleaning?: SoundCleaning
}

interface Part {
  samples: Promise<Stereo>
  bytes: number
}

/** The sound of files around the playhead, decoded part by part. What was heard longest ago is forgotten first. */
export class DecodedAudioCache implements SoundFiles {
  private readonly parts = new Map<string, Part>()
  private readonly waiting: (() => void)[] = []
  private running = 0
  private bytes = 0

  constructor(readonly rate: number) {}

  /** Whatever is asked for now comes late. */
  get isBusy(): boolean {
    return this.waiting.length > 0
  }

  async openFile(filePath: string, _: number, __: number, cleaning?: SoundCleaning): Promise<ClipSource> {
    const file = { filePath, cleaning }
    return {
      begins: 0,
      samples: { rate: this.rate, read: (first, frames) => this.read(file, first, frames) },
    }
  }

  openAddress(): Promise<never> {
    return Promise.reject(new Error('nicht dekodierbar'))
  }

  private async read(file: HeardFile, first: number, frames: number): Promise<Stereo> {
    // A fresh copy, since `Voice` fades blocks in place and cached parts must stay as decoded.
    // Frames before 0 stay silent.
    const target = silence(frames)
    const size = PART * this.rate
    const from = Math.max(0, first)
    const numbers: number[] = []
    // With parts of 480,000 frames, 12,000 frames from 479,000 touch parts 0 and 1: 1,000 come
    // from the first, 11,000 from the second.
    for (let part = Math.floor(from / size); part * size < first + frames; part++) numbers.push(part)
    const parts = await Promise.all(numbers.map((part) => this.part(file, part)))
    for (const [i, part] of parts.entries()) {
      const start = numbers[i]! * size
      const begin = Math.max(from, start)
      const end = Math.min(first + frames, start + size)
      if (end <= begin) continue
      for (const side of [0, 1] as const)
        target[side].set(part[side].subarray(begin - start, end - start), begin - first)
    }
    return target
  }

  private part(file: HeardFile, number: number): Promise<Stereo> {
    const key = JSON.stringify([fileNow(file.filePath), file.cleaning, number])
    const known = this.parts.get(key)
    if (known) {
      // Setting a known key again would keep its old place; deleting it first moves it to the end,
      // away from `forget`.
      this.parts.delete(key)
      this.parts.set(key, known)
      return known.samples
    }
    const part: Part = { samples: this.decode(file, number), bytes: 0 }
    this.parts.set(key, part)
    part.samples.then(
      (samples) => {
        part.bytes = samples[0].byteLength * 2
        this.bytes += part.bytes
        this.forget()
      },
      // It may only have been busy; the next play asks again.
      () => this.parts.delete(key),
    )
    return part.samples
  }

  private forget(): void {
    for (const [key, { bytes }] of this.parts) {
      if (this.bytes <= DECODED_AUDIO_BUDGET_BYTES) return
      // Still being decoded: it has no size yet, and its entry lets further reads share the same
      // promise.
      if (!bytes) continue
      this.parts.delete(key)
      this.bytes -= bytes
    }
  }

  private async decode(file: HeardFile, number: number): Promise<Stereo> {
    if (this.running >= MOST_AT_ONCE) await new Promise<void>((free) => this.waiting.push(free))
    this.running++
    try {
      return await decodePart(file, number, this.rate)
    } finally {
      this.running--
      this.waiting.shift()?.()
    }
  }
}

async function decodePart(file: HeardFile, number: number, rate: number): Promise<Stereo> {
  const api = globalThis.desktopApi
  if (!api) throw new Error('nicht dekodierbar')
  const sourceIn = readFrom(number * PART, file.cleaning)
  // If reading had to begin at 9.5 for part 1, the lead would be 0.5 s: 10.55 s are extracted, and
  // the first 24,000 frames at 48 kHz skipped.
  const lead = number * PART - sourceIn
  const span = { ...file, sourceIn, duration: PART + lead + REST }
  const path = await extractSound(api.ffmpegEncodeAPI, span, rate)
  try {
    const sound = await openWav(toLocalMediaUrl(path)!)
    return await sound.read(Math.round(lead * rate), PART * rate)
  } finally {
    void api.fs.deleteTemp(path)
  }
}
