import { ALL_FORMATS, Input, UrlSource, type VideoSample, VideoSampleSink } from 'mediabunny'
import { decodeAsPlayed } from './playedColours'

/** Further ahead than this, decoding from the next key frame is faster than running on. */
const RUN_AHEAD = 3
/** Of the file, for pictures that are read again. */
const KEPT_BYTES = 16 * 1024 * 1024

export interface ReadFrame {
  frame: VideoSample
  /** The picture after it, and how far the time has come towards that, 0 to 1. */
  next: VideoSample | null
  progress: number
}

/** Reads a file's pictures by time. Going forward, every picture is decoded once. */
export class FrameReader {
  private readonly input: Input
  private sink: Promise<VideoSampleSink> | null = null
  private run: AsyncGenerator<VideoSample, void, unknown> | null = null
  private current: VideoSample | null = null
  private next: VideoSample | null = null
  /** Pictures that are behind, by how many reads ago: whoever asked for one may still be drawing it. */
  private retired: [justNow: VideoSample[], before: VideoSample[]] = [[], []]
  private handedOut: readonly (VideoSample | null)[] = []
  /** Where decoding began, while its first picture is shown: a file may have none for that time. */
  private runStart = 0
  private last: Promise<unknown> = Promise.resolve()

  constructor(address: string) {
    const source = new UrlSource(address, { maxCacheSize: KEPT_BYTES })
    this.input = new Input({ source, formats: ALL_FORMATS })
  }

  /** The picture shown at a time. It stays open until two more are asked for. */
  frameAt(time: number): Promise<ReadFrame> {
    const frame = this.last.then(() =>
      this.read(time).catch((error) => {
        if (!this.current) throw error
        // Browsers take decoders back that have rested for long, as under a film's other clips.
        this.forget()
        return this.read(time)
      }),
    )
    this.last = frame.catch(() => {})
    return frame
  }

  close(): void {
    this.last.finally(() => {
      this.forget()
      this.closeRetired()
      this.closeRetired()
      this.input.dispose()
    })
  }

  private async read(time: number): Promise<ReadFrame> {
    this.sink ??= this.open()
    const sink = await this.sink
    this.closeRetired()
    const { current, next } = this
    const isBehind = current && time < Math.min(current.timestamp, this.runStart)
    const isFarAhead = next && time > next.timestamp + RUN_AHEAD
    if (!this.run || isBehind || isFarAhead) {
      this.forget()
      this.runStart = time
      this.run = sink.samples(Math.max(0, time))
      this.current = await this.step()
      this.next = await this.step()
    }
    while (this.next && this.next.timestamp <= time) {
      this.retire(this.current)
      this.current = this.next
      this.next = await this.step()
      this.runStart = Number.POSITIVE_INFINITY
    }
    if (!this.current) throw new Error(`no picture at ${time.toFixed(3)}s`)
    const { current: frame, next: following } = this
    this.handedOut = [frame, following]
    const progress = following ? (time - frame.timestamp) / (following.timestamp - frame.timestamp) : 0
    return { frame, next: following, progress: Math.min(1, Math.max(0, progress)) }
  }

  private async step(): Promise<VideoSample | null> {
    return (await this.run?.next())?.value ?? null
  }

  private async open(): Promise<VideoSampleSink> {
    const track = await this.input.getPrimaryVideoTrack()
    if (!track) throw new Error('no video in the file')
    await decodeAsPlayed(track)
    if (!(await track.canDecode())) throw new Error(`cannot decode ${track.codec ?? 'its codec'}`)
    return new VideoSampleSink(track)
  }

  /** A decoder stops when too many of its pictures stay open, so skipped ones go at once. */
  private retire(picture: VideoSample | null) {
    if (!picture) return
    if (this.handedOut.includes(picture)) this.retired[0].push(picture)
    else picture.close()
  }

  private closeRetired() {
    for (const picture of this.retired[1]) picture.close()
    this.retired = [[], this.retired[0]]
  }

  private forget() {
    this.retire(this.current)
    this.retire(this.next)
    this.current = null
    this.next = null
    void this.run?.return()
    this.run = null
  }
}
