import { fitFileName } from '@/common/names'
import { formatTimecode } from '@/common/time'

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

export const frameBaseName = (projectName: string, time: number, fps: number) =>
  `${safeBaseName(projectName) || 'frame'}_${formatTimecode(Math.max(0, time), fps).replace(/[:;]/g, '-')}`
