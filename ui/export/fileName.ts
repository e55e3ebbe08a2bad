import { padded } from '@/common/basics'
import { fitFileName } from '@/common/names'

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what must go
const FORBIDDEN = /[\u0000-\u001f<>:"/\\|?*]/g

/** Leaves room for an extension, a time or a number. */
const MOST_BYTES = 200

const EXTENSIONS =
  /\.(mp4|mov|webm|gif|zip|json|mogrt|otio|edl|fcpxml|mxf|aaf|xml|mp3|wav|aac|png|jpe?g|webp|srt|vtt|scc|mcc)$/i

/** A name that every file system takes; empty when nothing of it is left. */
const safeBaseName = (text: string): string =>
  fitFileName(
    text
      .replace(FORBIDDEN, '')
      .replace(/^\.+/, '')
      .replace(/[. ]+$/, '')
      .trim()
      .slice(0, 120),
    '',
    MOST_BYTES,
  )

/** The same without the extension that an export adds anyway. */
export const cleanExportBaseName = (text: string) =>
  safeBaseName(text.replace(FORBIDDEN, '').replace(EXTENSIONS, ''))

/** HH-MM-SS-FF. */
function frameTimecode(time: number, fps: number): string {
  const rate = Math.round(fps) || 30
  // A time on the edge of a frame may lie a hair before it.
  const frames = Math.floor(Math.max(0, time) * rate + 1e-6)
  const seconds = Math.floor(frames / rate)
  return [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60, frames % rate]
    .map((part) => padded(part))
    .join('-')
}

export const frameBaseName = (projectName: string, time: number, fps: number) =>
  `${safeBaseName(projectName) || 'frame'}_${frameTimecode(time, fps)}`

export const fileNameOf = (path: string) => path.split(/[/\\]/).at(-1) ?? path
