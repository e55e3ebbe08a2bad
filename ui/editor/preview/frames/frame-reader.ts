import { ALL_FORMATS, Input, UrlSource, type VideoSample, VideoSampleSink } from 'mediabunny'

/** Further ahead than this, decoding from the next key frame is faster than running on. */
const RUN_AHEAD = 3

/** Reads a file's pictures by time. Going forward, every picture is decoded once. */
export class FrameReader {
  private readonly input: Input
  private sink: Promise<VideoSampleSink> | null = null
  private run: AsyncGenerator<VideoSample, void, unknown> | null = null
  private current: VideoSample | null = null
  private next: VideoSample | null = null
  private last: Promise<unknown> = Promise.resolve()

  constructor(address: string) {
    this.input = new Input({ source: new UrlSource(address), formats: ALL_FORMATS })
  }

  /** The picture shown at a time. It stays open until another one is asked for. */
  frameAt(time: number): Promise<VideoSample> {
    const frame = this.last.then(() => this.read(time))
    this.last = frame.catch(() => {})
    return frame
  }

  close(): void {
    this.last.finally(() => {
      this.forget()
      this.input.dispose()
    })
  }

  private async read(time: number): Promise<VideoSample> {
    this.sink ??= this.open()
    const sink = await this.sink
    const { current, next } = this
    const isBehind = current && time < current.timestamp
    const isFarAhead = next && time > next.timestamp + RUN_AHEAD
    if (!this.run || isBehind || isFarAhead) {
      this.forget()
      this.run = sink.samples(Math.max(0, time))
      this.current = await this.step()
      this.next = await this.step()
    }
    while (this.next && this.next.timestamp <= time) {
      this.current?.close()
      this.current = this.next
      this.next = await this.step()
    }
    if (!this.current) throw new Error(`no picture at ${time.toFixed(3)}s`)
    return this.current
  }

  private async step(): Promise<VideoSample | null> {
    return (await this.run?.next())?.value ?? null
  }

  private async open(): Promise<VideoSampleSink> {
    const track = await this.input.getPrimaryVideoTrack()
    if (!track) throw new Error('no video in the file')
    if (!(await track.canDecode())) throw new Error(`cannot decode ${track.codec ?? 'its codec'}`)
    return new VideoSampleSink(track)
  }

  private forget() {
    this.current?.close()
    this.next?.close()
    this.current = null
    this.next = null
    void this.run?.return()
    this.run = null
  }
}
