import { mayMove, PICTURE_HEAD_BYTES } from '@/common/media'

interface Timeline {
  /** Seconds at which each picture ends. */
  ends: number[]
}

/** Sums of frames and of pictures that should meet do so only nearly. */
const ROUNDING = 0.0005

/** The picture of an animation at a time; it starts again at its end. */
export function animationFrameAt({ ends }: Timeline, time: number): number {
  const length = ends.at(-1) ?? 0
  if (!(length > 0)) return 0
  const inside = (((time + ROUNDING) % length) + length) % length
  return ends.findIndex((end) => inside < end)
}

const DEFAULT_DURATION = 0.1

async function read(address: string, headers?: HeadersInit): Promise<Response> {
  const response = await fetch(address, { headers })
  if (!response.ok) throw new Error(`image answered ${response.status}`)
  return response
}

/** An image file with its pictures over time: GIF, animated WebP, PNG or AVIF. */
export class AnimatedImage {
  private constructor(
    private readonly decoder: ImageDecoder,
    private readonly timeline: Timeline,
  ) {}

  /** None for an image that doesn't move. */
  static async load(address: string): Promise<AnimatedImage | null> {
    // Photos are large, and most of them stand still.
    const head = await read(address, { range: `bytes=0-${PICTURE_HEAD_BYTES - 1}` })
    if (!mayMove(await head.bytes())) return null
    const response = await read(address)
    const type = response.headers.get('content-type')?.split(';')[0] ?? ''
    if (!(await ImageDecoder.isTypeSupported(type))) return null
    const decoder = new ImageDecoder({ data: await response.arrayBuffer(), type })
    // The one alone doesn't tell how many pictures there are, the other not that there is a track.
    await Promise.all([decoder.tracks.ready, decoder.completed])
    const count = decoder.tracks.selectedTrack?.frameCount ?? 1
    if (count < 2) {
      decoder.close()
      return null
    }
    const ends: number[] = []
    try {
      for (let frameIndex = 0; frameIndex < count; frameIndex++) {
        const { image } = await decoder.decode({ frameIndex })
        ends.push((ends.at(-1) ?? 0) + ((image.duration ?? 0) / 1e6 || DEFAULT_DURATION))
        image.close()
      }
    } catch (error) {
      decoder.close()
      throw error
    }
    return new AnimatedImage(decoder, { ends })
  }

  /** The caller closes it. */
  async frameAt(time: number): Promise<VideoFrame> {
    return (await this.decoder.decode({ frameIndex: animationFrameAt(this.timeline, time) })).image
  }

  close() {
    this.decoder.close()
  }
}
