import {
  EncodedPacket,
  EncodedPacketSink,
  EncodedVideoPacketSource,
  FilePathSource,
  FilePathTarget,
  Input,
  MP4,
  Mp4OutputFormat,
  Output,
  WEBM,
  WebMOutputFormat,
} from 'mediabunny'

/**
 * Writes the frames of a video last to first, without decoding one. Every frame has to be a key frame. Where the picture
 * ends before the sound, the last one stands until then, and so it does backwards.
 */
export async function reverseFrames(source: string, target: string, length: number, signal: AbortSignal) {
  // Read backwards, the reader's cache would be copied whole for every frame.
  const file = new FilePathSource(source, { maxCacheSize: 0 })
  const input = new Input({ source: file, formats: [MP4, WEBM] })
  try {
    const track = await input.getPrimaryVideoTrack()
    if (!track?.codec) throw new Error('No frames in this range')
    const sink = new EncodedPacketSink(track)
    const output = new Output({
      format: target.endsWith('.webm') ? new WebMOutputFormat() : new Mp4OutputFormat({ fastStart: false }),
      target: new FilePathTarget(target),
    })
    const frames = new EncodedVideoPacketSource(track.codec)
    output.addVideoTrack(frames)
    await output.start()

    const meta = { decoderConfig: (await track.getDecoderConfig()) ?? undefined }
    let packet = await sink.getPacket(Number.POSITIVE_INFINITY)
    const last = packet ? packet.timestamp + packet.duration : 0
    const missing = packet ? (length - last) / packet.duration : 0
    // A cut between two pictures may leave out one.
    const standing = missing > 1.5 ? Math.round(missing) : 0
    const end = last + standing * (packet?.duration ?? 0)
    for (let copies = standing + 1; packet; copies = 1) {
      if (signal.aborted) {
        await output.cancel()
        throw new Error('cancelled')
      }
      const { data, duration, timestamp, sideData } = packet
      for (let copy = copies; copy > 0; copy--) {
        const start = end - timestamp - duration * copy
        await frames.add(
          new EncodedPacket(data, 'key', start, duration, undefined, undefined, sideData),
          meta,
        )
      }
      packet = timestamp > 0 ? await sink.getPacket(timestamp - duration / 2) : null
    }
    await output.finalize()
  } finally {
    input.dispose()
  }
}
