import type { ChildProcess } from 'node:child_process'
import { rename, rm, stat } from 'node:fs/promises'
import type { HandlerResult } from '@/common/results'
import type { FrameStreamConfig } from '@/host/bridge/contract/conversions'
import { failed, messageOf } from '@/host/ground'
import { failureOf } from '@/host/ground/process'
import { buildCodecOutputOptions } from '../encode/codecOptions'
import { encodeTo, partialPath } from '../run/makeFile'
import { NOT_INITIALIZED, programs, runFfmpeg } from '../run/programs'
import { streamsOf } from '../sound/channels'
import { captionArgs } from './captions'
import { colourArgs } from './colour'

interface FrameStream {
  input: NonNullable<ChildProcess['stdin']>
  /** Why the encoder ended, null when it ended well. */
  ended: Promise<string | null>
  stop: AbortController
  outputPath: string
  partial: string
  frameBytes: number
  fps: number
  framesWritten: number
  hasSound: boolean
  failure: string | null
  hasExited: boolean
  /** Told when the encoder ends; a dead one never takes the frame that somebody waits for. */
  waiting: Set<() => void>
}

const streams = new Map<string, FrameStream>()

const CLOSED = 'encoder closed while writing a frame'

export function beginFrameStream(config: FrameStreamConfig): HandlerResult<{ streamId: string }> {
  if (!programs.initialized) return NOT_INITIALIZED
  const { outputPath, width, height, fps = 30, audioPath } = config ?? {}
  if (!outputPath || !width || !height) return failed('beginFrameStream needs outputPath, width and height')

  const partial = partialPath(outputPath)
  const args = [...streamArgs(config), partial]
  console.log('[FFmpeg] Frame stream:', args.join(' '))
  const stop = new AbortController()
  let input: FrameStream['input'] | undefined
  const run = runFfmpeg(['-hide_banner', '-nostats', ...args], {
    signal: stop.signal,
    errorTail: 8192,
    onStart: (child) => {
      input = child.stdin!
      // A dead encoder breaks the pipe; the run's own result tells why it died.
      input.on('error', () => {})
    },
  })
  const ended = run.then((result) => {
    stream.hasExited = true
    stream.failure = failureOf('ffmpeg', result)
    for (const giveUp of stream.waiting) giveUp()
    return stream.failure
  })
  if (!input) return failed('ffmpeg could not be started')
  const stream: FrameStream = {
    input,
    ended,
    stop,
    outputPath,
    partial,
    fps,
    frameBytes: width * height * 4,
    framesWritten: 0,
    hasSound: Boolean(audioPath),
    failure: null,
    hasExited: false,
    waiting: new Set(),
  }
  const streamId = `fs_${Date.now()}_${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`
  streams.set(streamId, stream)
  return { success: true, streamId }
}

function streamArgs(config: FrameStreamConfig): string[] {
  const { outputPath, width, height, fps = 30, audioPath, subtitlePath, extraFlags = [] } = config
  const { codec = 'libx264', preset = 'medium', crf = 20, audioCodec = 'aac', audioBitrate = '192k' } = config
  const colour = colourArgs(extraFlags)
  return [
    ...['-y', '-f', 'rawvideo', '-pix_fmt', 'rgba', '-s', `${width}x${height}`, '-framerate', `${fps}`],
    ...['-i', 'pipe:0'],
    ...(audioPath ? ['-i', audioPath] : []),
    ...(subtitlePath ? ['-i', subtitlePath] : []),
    ...['-map', '0:v:0', '-vf', colour.filter],
    ...(audioPath ? ['-map', '1:a:0', '-c:a', audioCodec, '-b:a', audioBitrate] : []),
    ...(subtitlePath ? ['-map', `${audioPath ? 2 : 1}:s:0`, ...captionArgs(outputPath)] : []),
    ...['-c:v', codec, ...buildCodecOutputOptions(codec, preset, crf), ...colour.args, ...extraFlags],
    ...['-r', `${fps}`, '-movflags', '+faststart'],
  ]
}

/** Answers once the encoder has taken the frame, so that fast pages can't fill the memory. */
export async function pushFrame(streamId: string, frame: Uint8Array): Promise<HandlerResult> {
  const stream = streams.get(streamId)
  if (!stream) return failed(`Unknown frame stream ${streamId}`)
  if (stream.hasExited) return failed(stream.failure ?? CLOSED)
  if (frame.byteLength !== stream.frameBytes)
    return failed(`A frame has ${frame.byteLength} bytes instead of ${stream.frameBytes}`)

  const isTaken = await new Promise<boolean>((resolve) => {
    const giveUp = () => resolve(false)
    stream.waiting.add(giveUp)
    stream.input.write(frame, (error) => {
      // After an error the encoder's end follows, and with it the reason.
      if (error) return
      stream.waiting.delete(giveUp)
      resolve(true)
    })
  })
  if (!isTaken) return failed(stream.failure ?? CLOSED)
  stream.framesWritten++
  return { success: true }
}

export async function endFrameStream(
  streamId: string,
): Promise<HandlerResult<{ outputPath: string; sizeBytes: number; framesWritten: number }>> {
  const stream = streams.get(streamId)
  if (!stream) return failed(`Unknown frame stream ${streamId}`)
  const { input, ended, outputPath, partial, framesWritten, fps } = stream
  try {
    input.end()
    const failure = await ended
    if (failure) throw new Error(failure)
    if (framesWritten === 0) throw new Error('The stream ended without a frame')
    await finish(partial, outputPath, framesWritten / fps, stream.hasSound)
    return { success: true, outputPath, sizeBytes: (await stat(outputPath)).size, framesWritten }
  } catch (error) {
    console.error('[FFmpeg] Frame stream error:', messageOf(error))
    await rm(partial, { force: true }).catch(() => {})
    return failed(error)
  } finally {
    streams.delete(streamId)
  }
}

/** Gives a whole film its name. Sound that goes on after the picture is cut off. */
async function finish(partial: string, outputPath: string, seconds: number, hasSound: boolean) {
  const { picture, sound } = await streamsOf(partial)
  if (!picture) throw new Error('The encoder wrote no picture')
  const excess = hasSound ? Number(sound?.duration ?? 0) - seconds : 0
  if (excess < 0.1) return rename(partial, outputPath)
  const whole = `${partial}.whole`
  await rename(partial, whole)
  try {
    const copied = ['-map', '0', '-c', 'copy', '-t', seconds.toFixed(6), '-movflags', '+faststart']
    await encodeTo(outputPath, ['-i', whole, ...copied])
  } finally {
    await rm(whole, { force: true })
  }
}

/** Gives up a film; what stood under its name before stays. */
export function abortFrameStream(streamId: string): { success: true } {
  const stream = streams.get(streamId)
  if (stream) {
    streams.delete(streamId)
    stream.stop.abort()
    void stream.ended.then(() => rm(stream.partial, { force: true })).catch(() => {})
  }
  return { success: true }
}
