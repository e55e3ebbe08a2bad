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
 * Writes the frames of a video last to first, without decoding one. Every frame has to be a key frame.
 */
export async function reverseFrames(source: string, target: string, signal: AbortSignal): Promise<void> {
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
    const end = packet ? packet.timestamp + packet.duration : 0
    while (packet) {
      if (signal.aborted) {
        await output.cancel()
        throw new Error('cancelled')
      }
      const { data, duration, timestamp, sideData } = packet
      const start = end - timestamp - duration
      await frames.add(new EncodedPacket(data, 'key', start, duration, undefined, undefined, sideData), meta)
      packet = timestamp > 0 ? await sink.getPacket(timestamp - duration / 2) : null
    }
    await output.finalize()
  } finally {
    input.dispose()
  }
}
