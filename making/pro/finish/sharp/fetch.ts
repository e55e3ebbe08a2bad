import { clamp, thousandths } from '@/common/basics'
import { filePathOf } from '@/common/media'
import type { SharpDeps } from './deps'
import type { SharpPiece, SharpSpan } from './types'

/** Less than this is another sound, wherever it is laid. */
const ALIKE = 0.5

interface Fetching {
  projectPath: string
  signal?: AbortSignal
  say?: (text: string) => void
  label?: string
}

/** Where a piece that was loaded anew really begins in the footage: other copies start earlier or later. */
async function startOf(piece: string, { media, startS, endS, firstUseS }: SharpSpan, deps: SharpDeps) {
  const file = filePathOf(media.path || media.url)
  if (!file || !deps.audioOffset) return startS
  const from = Math.max(startS, firstUseS)
  const stretch = (most: number) => ({ refStartS: from, durS: clamp(endS - from, 1, most) })
  const heard = await deps
    .audioOffset(file, piece, { ...stretch(8), pieceStartS: from - startS })
    .catch(() => null)
  const score = heard?.success ? heard.score : 0
  if (score > 0 && score < ALIKE) throw new Error('das Video unter dem Link klingt an dieser Stelle anders')
  const byEar = heard?.success && score > 0 ? startS - heard.offsetS : startS
  const seen = await deps
    .pictureOffset?.(file, piece, { ...stretch(30), expectS: from - byEar })
    .catch(() => null)
  return seen?.success && seen.pairs > 0 ? byEar - seen.offsetS : byEar
}

/** Whether there is anything sharper than what the project has. A copy of the same file would only lose. */
export async function isWorthIt({ media }: SharpSpan, deps: Pick<SharpDeps, 'pixelsOf'>): Promise<boolean> {
  if (media.sourceUrl) return true
  const { width = 0, height = 0, originalPath } = media
  return (await deps.pixelsOf(originalPath!)) > width * height && width * height > 0
}

/** Brings a stretch of footage into the project in the best quality that there is. */
export async function fetchSharpPiece(
  span: SharpSpan,
  deps: SharpDeps,
  { projectPath, signal, say, label = '' }: Fetching,
): Promise<SharpPiece> {
  const { media, startS, endS } = span
  const files: string[] = []
  try {
    let from: SharpPiece['from'] = 'link'
    let start = startS
    let file: string
    if (media.sourceUrl) {
      say?.(`${label} wird in bester Qualität geladen…`)
      file = await deps.downloadSection(media.sourceUrl, span, signal, media.originalPath ?? undefined)
      files.push(file)
      signal?.throwIfAborted()
      say?.(`${label} wird am Ton ausgerichtet…`)
      start = await startOf(file, span, deps)
    } else {
      from = 'original'
      say?.(`${label} wird aus dem Original geschnitten…`)
      file = await deps.cut(media.originalPath!, span)
      files.push(file)
    }
    const whole = await deps.deinterlaceIfNeeded?.(file).catch(() => null)
    if (whole?.success && whole.deinterlaced && whole.path !== file) {
      say?.(`${label} war im Zeilensprung (interlaced) und wurde geglättet…`)
      file = whole.path
      files.push(file)
    }
    signal?.throwIfAborted()
    const { duration, ...saved } = await deps.importFile(projectPath, file)
    return {
      ...saved,
      mediaId: span.mediaId,
      duration: duration ?? endS - startS,
      startS: from === 'original' ? start : thousandths(start),
      from,
    }
  } finally {
    for (const file of files) await deps.forget(file).catch(() => {})
  }
}
