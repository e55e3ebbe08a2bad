import { fileNow } from '@/host/bridge'
import type { ClipPicture } from '@/ui/render/effects'
import { FrameReader } from './frameReader'

const keyOf = (time: number) => Math.round(time * 1000)

interface Kept {
  picture: OffscreenCanvas
  /** Read from the file; what an element shows while it plays may be a frame late. */
  isExact: boolean
}

/** A video's pictures from before the present one, for effects that draw trails. */
export class EarlierPictures {
  private reader: FrameReader | null = null
  private file = ''
  private readonly pictures = new Map<number, Kept>()
  private last: Promise<unknown> = Promise.resolve()
  private loading: Promise<boolean> | undefined
  /** Of all that were read so far. */
  private count = 0
  private newest = 0
  /** Of a picture that was forgotten: a new surface for each frame would pile up. */
  private spare: OffscreenCanvas | undefined
  private isClosed = false

  at(time: number): OffscreenCanvas | undefined {
    return this.pictures.get(keyOf(time))?.picture
  }

  /**
   * Has the pictures of these times, and no others, when it is done; answers whether any are new. A newer call takes over
   * from one that is still at it: both are done together.
   */
  load(address: string, times: readonly number[], longestSide: number): Promise<boolean> {
    const turn = ++this.newest
    const isOver = () => this.isClosed || turn !== this.newest
    const read = this.last.then(() =>
      this.read(
        address,
        times.toSorted((a, b) => a - b),
        longestSide,
        isOver,
      ),
    )
    this.last = read.catch(() => {})
    const before = this.count
    const loaded: Promise<boolean> = read
      .then(() => isOver() && this.loading !== loaded && this.loading)
      .then(() => this.count > before)
    this.loading = loaded
    return loaded
  }

  /** Keeps a copy of what is shown at the first of these times, unless it is there; forgets all other times. */
  keep(address: string, times: readonly number[], picture: ClipPicture, width: number, height: number): void {
    this.newest++
    this.turnTo(address, times)
    const now = keyOf(times[0]!)
    if (this.pictures.has(now)) return
    const copy = this.surface(width, height)
    copy.getContext('2d', { willReadFrequently: true })!.drawImage(picture, 0, 0, width, height)
    this.pictures.set(now, { picture: copy, isExact: false })
  }

  private surface(width: number, height: number): OffscreenCanvas {
    const { spare } = this
    this.spare = undefined
    if (!spare) return new OffscreenCanvas(width, height)
    // Also empties it.
    spare.width = width
    spare.height = height
    return spare
  }

  private turnTo(address: string, times: readonly number[]) {
    if (fileNow(address) !== this.file) this.forget()
    this.file = fileNow(address)
    const wanted = new Set(times.map(keyOf))
    for (const [key, { picture }] of this.pictures)
      if (!wanted.has(key)) {
        this.pictures.delete(key)
        this.spare = picture
      }
  }

  private async read(
    address: string,
    times: readonly number[],
    longestSide: number,
    isOver: () => boolean,
  ): Promise<void> {
    if (isOver()) return
    this.turnTo(address, times)
    const missing = times.filter((time) => !this.pictures.get(keyOf(time))?.isExact)
    for (const time of missing) {
      if (isOver()) return
      this.reader ??= new FrameReader(address)
      const { frame } = await this.reader.frameAt(time)
      if (isOver()) return
      const scale = Math.min(1, longestSide / Math.max(frame.displayWidth, frame.displayHeight))
      const width = Math.round(frame.displayWidth * scale)
      const height = Math.round(frame.displayHeight * scale)
      const picture = this.surface(width, height)
      frame.draw(picture.getContext('2d')!, 0, 0, width, height)
      this.pictures.set(keyOf(time), { picture, isExact: true })
      this.count++
    }
  }

  close(): void {
    this.isClosed = true
    this.forget()
  }

  private forget() {
    this.reader?.close()
    this.reader = null
    this.spare = undefined
    this.pictures.clear()
  }
}
