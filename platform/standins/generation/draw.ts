import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { inOneThread } from '../oneThread'
import { SCREEN_COLOURS } from '../screenColours'
import type { Wanted } from './meaning'
import { picture } from './picture'

/** Clips as a model makes them on a bad day. */
export type Movement = 'stands' | 'jumps'

interface Drawing extends Wanted {
  movement?: Movement
  /** Where uploaded files lie. */
  inputs: string
  target: string
}

const VP9 = [
  ...['-c:v', 'libvpx-vp9', '-deadline', 'realtime', '-cpu-used', '8', '-b:v', '2M', ...SCREEN_COLOURS],
]
// One thread: starting more of them takes longer than such a clip.
const H264 = [
  ...['-c:v', 'libx264', '-preset', 'ultrafast', '-threads', '1', '-pix_fmt', 'yuv420p', ...SCREEN_COLOURS],
  ...['-c:a', 'aac'],
]

const sizeOf = ({ width = 640, height = 360 }: Wanted) => ({ width, height })

/** What a bad movement does to a clip of so many frames. */
const MOVEMENTS: Readonly<Record<Movement, (frames: number) => string>> = {
  stands: () => ',loop=loop=-1:size=1',
  jumps: (frames) => `,negate=enable='gte(n,${Math.floor(frames / 2)})'`,
}

/** A picture that moves: a start frame along which the camera slides, or a pattern in the seed's colour. */
function moving(drawing: Drawing): string[] {
  const { width, height } = sizeOf(drawing)
  const { frames = 49, fps = 24, picture: begin, seed = 0, inputs, movement } = drawing
  const spoiled = movement ? MOVEMENTS[movement](frames) : ''
  if (!begin)
    return [
      ...['-f', 'lavfi', '-i', `testsrc2=size=${width}x${height}:rate=${fps}`],
      ...['-vf', `hue=h=${seed % 360},scroll=h=0.004${spoiled}`, '-frames:v', String(frames)],
    ]
  const larger = `scale=${Math.ceil(width * 1.1)}:${Math.ceil(height * 1.1)}:force_original_aspect_ratio=increase`
  // Read and enlarged once for all frames.
  const repeated = `format=yuv420p,loop=loop=-1:size=1,setpts=N/${fps}/TB`
  const sliding = `crop=${width}:${height}:'(iw-ow)*min(n/${frames},1)':'(ih-oh)/2'`
  return [
    ...['-framerate', String(fps), '-i', join(inputs, begin)],
    ...['-vf', `${larger},${repeated},${sliding},setsar=1${spoiled}`, '-frames:v', String(frames)],
  ]
}

/** What FFmpeg is asked for, by the class of the node that writes the file. */
const WRITERS: Readonly<Record<string, (drawing: Drawing) => string[]>> = {
  SaveWEBM: (drawing) => [...moving(drawing), ...VP9, drawing.target],
  SaveVideo: (drawing) => {
    const { width, height } = sizeOf(drawing)
    const { clip, sound, frames = 49, fps = 24, inputs, target } = drawing
    if (clip) return ['-i', join(inputs, clip), '-vf', `scale=${width}:${height},setsar=1`, ...H264, target]
    const heard = sound
      ? ['-i', join(inputs, sound)]
      : ['-f', 'lavfi', '-i', 'anoisesrc=color=pink:amplitude=0.1']
    const length = ['-t', String(frames / fps)]
    return [...heard, ...moving(drawing), '-map', '1:v', '-map', '0:a', ...length, ...H264, target]
  },
  SaveImage: (drawing) => [...picture({ ...drawing, ...sizeOf(drawing) }), drawing.target],
  SaveAudio: ({ seconds = 5, target }) => [
    ...['-f', 'lavfi', '-i', `anoisesrc=color=pink:amplitude=0.2:sample_rate=48000:duration=${seconds}`],
    target,
  ],
}

export const FORMATS: Readonly<Record<string, { extension: string; type: string; list: string }>> = {
  SaveWEBM: { extension: 'webm', type: 'video/webm', list: 'images' },
  SaveVideo: { extension: 'mp4', type: 'video/mp4', list: 'images' },
  SaveImage: { extension: 'png', type: 'image/png', list: 'images' },
  SaveAudio: { extension: 'flac', type: 'audio/flac', list: 'audio' },
}

/** Makes the file; ends at once when the signal says so. */
export function draw(classType: string, drawing: Drawing, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const options = ['-v', 'error', '-nostdin', '-y', ...inOneThread(WRITERS[classType]!(drawing))]
    const child = spawn('ffmpeg', options, { signal, stdio: ['ignore', 'ignore', 'pipe'] })
    let said = ''
    child.stderr.on('data', (text) => {
      said += text
    })
    child.on('error', reject)
    child.on('close', (code) => (code === 0 ? resolve() : reject(new Error(`ffmpeg ${code}: ${said}`))))
  })
}
