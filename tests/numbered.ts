import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { EditorState, MediaItem, TimelineClip } from '@/common/project'
import { SCREEN_COLOURS } from '@/platform/standins/screenColours'
import type { RunningApp } from './app'
import { ffmpeg } from './helpers'

export function film({ projectsRoot }: RunningApp, name: string, options: string[]): string {
  const folder = join(projectsRoot, 'film')
  mkdirSync(folder, { recursive: true })
  const path = join(folder, name)
  const format = name.endsWith('.gif') ? [] : ['-pix_fmt', 'yuv420p']
  ffmpeg(...options, ...format, path)
  return path
}

/** A film whose grey level tells the number of its frame. */
export const numberedFilm = (app: RunningApp, rate: string, size = '320x180') =>
  film(app, `${rate.replace('/', '-')}-${size}.mp4`, [
    ...[
      '-f',
      'lavfi',
      '-i',
      `color=black:s=32x18:r=${rate}:d=14,geq=lum='20+2*mod(N,100)':cb=128:cr=128,scale=${size}`,
    ],
    ...['-f', 'lavfi', '-i', 'sine=f=440:d=14', ...SCREEN_COLOURS],
  ])

/** Of a picture, by its grey level. */
export const numberOf = (grey: number) => Math.round(((grey * 219) / 255 + 16 - 20) / 2)

/** Clips of one film. */
export const timelineOf = (
  path: string,
  fps: number,
  clips: Partial<TimelineClip>[],
): Partial<EditorState> => ({
  fps,
  tracks: [
    {
      id: 't1',
      name: 'Main Track',
      type: 'video',
      clips: clips.map((clip, i) => ({
        id: `c${i}`,
        type: 'video',
        mediaId: 'm',
        start: 0,
        duration: 13,
        ...clip,
      })),
    },
  ],
  media: [
    {
      id: 'm',
      name: 'm',
      type: 'video',
      path,
      fps,
      duration: 14,
      width: 1,
      height: 1,
      codec: 'h264',
    } as MediaItem,
  ],
})
