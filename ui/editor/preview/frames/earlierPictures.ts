import { FrameReader } from './frameReader'

const keyOf = (time: number) => Math.round(time * 1000)

/** A video's pictures from before the present one, for effects that draw trails. */
export class EarlierPictures {
  private reader: FrameReader | null = null
  private address = ''
  private readonly pictures = new Map<number, OffscreenCanvas>()
  private last: Promise<unknown> = Promise.resolve()
  private isClosed = false

  at(time: number): OffscreenCanvas | undefined {
    return this.pictures.get(keyOf(time))
  }

  /** Has the pictures of these times, and no others, when it is done; answers whether any are new. */
  load(address: string, times: readonly number[], longestSide: number): Promise<boolean> {
    const loaded = this.last.then(() =>
      this.read(
        address,
        times.toSorted((a, b) => a - b),
        longestSide,
      ),
    )
    this.last = loaded.catch(() => {})
    return loaded
  }

  private async read(address: string, times: readonly number[], longestSide: number): Promise<boolean> {
    if (address !== this.address) this.forget()
    this.address = address
    const wanted = new Set(times.map(keyOf))
    for (const key of this.pictures.keys()) if (!wanted.has(key)) this.pictures.delete(key)
    const missing = times.filter((time) => !this.at(time))
    for (const time of missing) {
      if (this.isClosed) return false
      this.reader ??= new FrameReader(address)
      const { frame } = await this.reader.frameAt(time)
      const scale = Math.min(1, longestSide / Math.max(frame.displayWidth, frame.displayHeight))
      const width = Math.round(frame.displayWidth * scale)
      const height = Math.round(frame.displayHeight * scale)
      const picture = new OffscreenCanvas(width, height)
      frame.draw(picture.getContext('2d')!, 0, 0, width, height)
      this.pictures.set(keyOf(time), picture)
    }
    return missing.length > 0
  }

  close(): void {
    this.isClosed = true
    this.forget()
  }

  private forget() {
    this.reader?.close()
    this.reader = null
    this.pictures.clear()
  }
}
