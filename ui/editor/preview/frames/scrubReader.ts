import { ALL_FORMATS, type EncodedPacket, EncodedPacketSink, Input, UrlSource } from 'mediabunny'
import { decodeAsPlayed } from './playedColours'
import type { FileToScrub, ScrubWant, SmallPicture } from './scrubMessages'
import type { QuarterTurns } from './smallPicture'

const MOST_BYTES = 64 * 1024 * 1024
/** Of the file itself: its pictures are kept, so little of it is read again. */
const MOST_FILE_BYTES = 16 * 1024 * 1024
/** Seconds; a playhead that is already so much further doesn't wait for a picture that takes long. */
const FAR = 0.15
/** Milliseconds after which a picture on the way to the wanted one is shown. */
const LONG_WAIT = 100
/** Seconds before the wanted picture that are kept for a playhead that goes back. */
const KEPT_BEHIND = 1

interface Opened {
  packets: EncodedPacketSink
  decoder: VideoDecoder
}

interface Kept {
  /** Seconds. */
  start: number
  end: number
  picture: SmallPicture
}

interface Tools {
  shrink(frame: VideoFrame, turn: QuarterTurns): Promise<SmallPicture>
  show(want: ScrubWant, picture: SmallPicture): void
  /** Takes the memory of a picture that isn't kept any more. */
  free(picture: SmallPicture): void
  fail(error: Error): void
}

/**
 * A file's pictures, small and fast, for a playhead that is dragged. The latest wish of each layer counts. Decoding
 * runs on from picture to picture and begins anew only where the playhead jumps or goes back.
 */
export class ScrubReader {
  private readonly input: Input
  private opened: Promise<Opened> | null = null
  private readonly wants = new Map<number, ScrubWant>()
  /** The one that is decoded for now. */
  private target: ScrubWant | null = null
  private readonly pictures = new Map<number, Kept>()
  private bytes = 0
  private isBusy = false
  private isClosed = false
  /** The packet that was given to the decoder last. */
  private last: EncodedPacket | null = null
  /** Seconds: how far this run's pictures have come out of the decoder, and where the latest begins. */
  private reached = Number.NEGATIVE_INFINITY
  private latestStart = 0
  /** Seconds: where the film's last picture begins, once that is known. */
  private end = Number.POSITIVE_INFINITY
  /** Seconds: earlier pictures are not worth their memory. */
  private keptFrom = 0
  private shownAt = 0
  private hasShownWay = false
  private frames: Promise<void> = Promise.resolve()
  private framesWaiting = 0
  private wake: () => void = () => {}

  constructor(
    private readonly file: FileToScrub,
    private readonly tools: Tools,
  ) {
    this.input = new Input({
      source: new UrlSource(file.address, { maxCacheSize: MOST_FILE_BYTES }),
      formats: ALL_FORMATS,
    })
    // So that the first picture doesn't wait for the file's index.
    this.opened = this.open()
    this.opened.catch((error) => this.fail(error))
  }

  want(want: ScrubWant): void {
    if (this.isClosed) return
    this.wants.set(want.layer, want)
    if (!this.isBusy) void this.work()
  }

  forget(layer: number): void {
    this.wants.delete(layer)
    if (this.target?.layer === layer) this.target = null
  }

  close(): void {
    if (this.isClosed) return
    this.isClosed = true
    this.wants.clear()
    this.target = null
    this.opened?.then(({ decoder }) => decoder.state !== 'closed' && decoder.close()).catch(() => {})
    this.input.dispose()
    this.wake()
  }

  private fail(error: Error): void {
    if (!this.isClosed) this.tools.fail(error)
    this.close()
  }

  private at(time: number): Kept | undefined {
    for (const kept of this.pictures.values()) if (kept.start <= time && time < kept.end) return kept
    return undefined
  }

  private async open(): Promise<Opened> {
    const { isCopy, isCopyOfHd } = this.file
    const track = await this.input.getPrimaryVideoTrack()
    if (!track) throw new Error('no video in the file')
    const turn = await track.getRotation()
    if (!isCopyOfHd) await decodeAsPlayed(track)
    const found = await track.getDecoderConfig()
    if (!found || !(await track.canDecode())) throw new Error(`cannot decode ${track.codec ?? 'its codec'}`)
    const config = { ...found, optimizeForLatency: isCopy }
    // Its size would let it pass for old television, while the film it is made of doesn't.
    if (isCopyOfHd && !config.colorSpace?.matrix)
      config.colorSpace = { primaries: 'bt709', transfer: 'bt709', matrix: 'bt709', fullRange: false }
    // Small pictures come sooner from the processor than back from a graphics card.
    const bySoftware: VideoDecoderConfig = { ...config, hardwareAcceleration: 'prefer-software' }
    const { supported } = await VideoDecoder.isConfigSupported(bySoftware)
    const decoder = new VideoDecoder({
      output: (frame) => this.take(frame, turn),
      error: (error) => this.fail(error),
    })
    decoder.ondequeue = () => this.wake()
    decoder.configure(supported ? bySoftware : config)
    return { packets: new EncodedPacketSink(track), decoder }
  }

  private async work() {
    this.isBusy = true
    try {
      const opened = await this.opened!
      for (;;) {
        const [want] = this.wants.values()
        if (!want) break
        this.wants.delete(want.layer)
        const time = Math.min(want.time, this.end)
        const known = this.at(time)
        if (known) this.tools.show(want, known.picture)
        else await this.decodeTo({ ...want, time }, opened)
      }
    } catch (error) {
      this.fail(error as Error)
    } finally {
      this.isBusy = false
    }
  }

  private async decodeTo(want: ScrubWant, { packets, decoder }: Opened) {
    this.target = want
    this.shownAt = performance.now()
    this.hasShownWay = false
    const key = (await packets.getKeyPacket(want.time)) ?? (await packets.getFirstPacket())
    if (!key) throw new Error('no pictures in the file')
    const isBehind = want.time < this.reached
    this.keptFrom = want.time - (isBehind ? KEPT_BEHIND : 0)
    let next = this.last && !isBehind ? await packets.getNextPacket(this.last) : null
    if (!next || key.timestamp > next.timestamp) {
      await this.drain(decoder)
      this.reached = Number.NEGATIVE_INFINITY
      next = key
    }
    while (next && this.target === want && !this.isPassed(want)) {
      decoder.decode(next.toEncodedVideoChunk())
      this.last = next
      await this.hasRoom(decoder)
      next = await packets.getNextPacket(next)
    }
    if (!next) await this.drain(decoder)
    if (!next && this.target === want && want.time > this.latestStart) {
      // The film ends before that time, and what it shows last stays.
      this.end = this.latestStart
      if (!this.wants.has(want.layer)) this.wants.set(want.layer, want)
    }
    this.target = null
  }

  /** Everything that was given to the decoder comes out of it; the next packet has to be a key frame. */
  private async drain(decoder: VideoDecoder) {
    if (this.last) await decoder.flush()
    this.last = null
    await this.frames
  }

  private async hasRoom(decoder: VideoDecoder) {
    while (!this.isClosed && (decoder.decodeQueueSize > 0 || this.framesWaiting > 1))
      await new Promise<void>((resolve) => {
        this.wake = resolve
      })
  }

  /** The playhead is far away already, and has seen something on the way. */
  private isPassed({ layer, time }: ScrubWant): boolean {
    const next = this.wants.get(layer)
    return Boolean(this.hasShownWay && next && Math.abs(next.time - time) > FAR)
  }

  private take(frame: VideoFrame, turn: QuarterTurns) {
    this.framesWaiting++
    this.frames = this.frames
      .then(() => this.see(frame, turn))
      .catch((error) => this.fail(error))
      .finally(() => {
        frame.close()
        this.framesWaiting--
        this.wake()
      })
  }

  private async see(frame: VideoFrame, turn: QuarterTurns) {
    if (this.isClosed) return
    const start = frame.timestamp / 1e6
    const end = start + (frame.duration ? frame.duration / 1e6 : 1 / 30)
    this.latestStart = start
    this.reached = Math.max(this.reached, end)
    const isLate = this.target !== null && performance.now() - this.shownAt > LONG_WAIT
    if (end <= this.keptFrom && !isLate) return
    const picture =
      this.pictures.get(frame.timestamp)?.picture ??
      this.keep(frame.timestamp, { start, end, picture: await this.tools.shrink(frame, turn) })
    const { target } = this
    if (!target || (target.time >= end && !isLate)) return
    this.tools.show(target, picture)
    if (target.time < end) this.target = null
    else this.hasShownWay = true
    this.shownAt = performance.now()
  }

  private keep(timestamp: number, kept: Kept): SmallPicture {
    this.pictures.set(timestamp, kept)
    this.bytes += kept.picture.pixels.length
    for (const [oldest, { picture }] of this.pictures) {
      if (this.bytes <= MOST_BYTES) break
      this.pictures.delete(oldest)
      this.bytes -= picture.pixels.length
      this.tools.free(picture)
    }
    return kept.picture
  }
}
