/*
 * Turns attached files, paths and saved entries into the descriptions that a brief carries. A path
 * is described where it lies and a file through its facts, and both give the same form with a
 * shape. That shape is only used on the way, to choose the ratio, and is taken out before a
 * description is handed on. Two smaller helpers match a size to a known format and compare
 * references.
 */
import { describeVideoAt } from './atPath'
import { referenceFilePath } from './filePath'
import { readFacts } from './mediaFacts'
import type { BriefMixSource, ReferenceDescriptor, SavedReference, ShapedReference } from './types'

async function describeFile(file: File): Promise<ShapedReference> {
  const isImage = Boolean(file.type?.startsWith('image/'))
  const kind = isImage ? 'image' : 'video'
  const [sourcePath, facts] = await Promise.all([referenceFilePath(file), readFacts(file, kind)])
  // Facts may be missing; the file is then described with zeros and without a thumbnail.
  const { width = 0, height = 0, duration = 0, thumbnail = null } = facts ?? {}
  return {
    kind,
    name: file.name || (isImage ? 'Bild' : 'Video'),
    sourcePath,
    sizeBytes: file.size ?? 0,
    mimeType: file.type || `${kind}/${isImage ? '*' : 'mp4'}`,
    durationS: isImage ? 0 : duration,
    thumbnailUrl: thumbnail,
    shape: !isImage && width > 0 && height > 0 ? { w: width, h: height } : null,
  }
}

export async function describeReferenceFile(file: File): Promise<ReferenceDescriptor> {
  if (!file) throw new Error('describeReferenceFile: no file')
  const { shape: _, ...described } = await describeFile(file)
  return described
}

const ASPECT_IDS = ['16:9', '9:16', '1:1', '4:5'] as const
type AspectId = (typeof ASPECT_IDS)[number]
const CLOSE_ENOUGH = 0.08

/** The format that a record names, or that its size is close to. */
export function nearestAspectId({
  aspect,
  source_size: size,
}: {
  aspect?: unknown
  source_size?: { w?: unknown; h?: unknown } | null
}): AspectId | null {
  // A known name wins, whatever the size says.
  const named = ASPECT_IDS.find((id) => id === aspect)
  if (named) return named
  const w = Number(size?.w)
  const h = Number(size?.h)
  // Put this way round, the test also turns away NaN, which a missing size becomes.
  if (!(w > 0 && h > 0)) return null
  let best: { id: AspectId; distance: number } | null = null
  for (const id of ASPECT_IDS) {
    const [a, b] = id.split(':').map(Number)
    // 1920 × 1088 is 1.765, only 0.013 away from 16:9. A size of 4:3 is 0.333 away from its
    // nearest, 1:1, and gets null.
    const distance = Math.abs(w / h - a! / b!)
    if (!best || distance < best.distance) best = { id, distance }
  }
  return best && best.distance < CLOSE_ENOUGH ? best.id : null
}

interface Attachment {
  file?: File | null
  /** Of a video that lies on this computer. */
  path?: string | null
  name?: string
  sourceUrl?: string
  saved?: SavedReference | null
}

export interface BriefMix {
  reference?: ReferenceDescriptor
  mix: { sources: BriefMixSource[]; saved: SavedReference | null }
  ratioId?: '16:9' | '9:16'
}

/** Merged into a brief when a run has taken its files. */
export const EMPTY_BRIEF_MIX = { mix: null }

/**
 * Leaves out absent fields altogether, so that they don't appear as undefined or null.
 */
const origin = ({ sourceUrl, saved }: Attachment) => ({
  ...(sourceUrl && { sourceUrl }),
  ...(saved && { saved }),
})

/**
 * The path goes first, so that a video on this computer isn't read by the page. With neither path
 * nor file the answer is null.
 */
const lookedAt = async ({ file, path, name }: Attachment) =>
  path ? describeVideoAt(path, name) : file ? describeFile(file) : null

export async function buildBriefMix({
  referenceVideo,
  targets = [],
}: {
  referenceVideo?: Attachment | null
  targets?: readonly Attachment[]
}): Promise<BriefMix> {
  const brief: BriefMix = { mix: { sources: [], saved: null } }
  const reference = referenceVideo && (await lookedAt(referenceVideo))
  // An image has no shape and leaves the choice of ratio to the targets.
  let shape = reference?.shape
  // A saved entry alone is kept only when there was nothing to look at; otherwise it travels with
  // the reference.
  if (reference) {
    const { shape: _, ...described } = reference
    brief.reference = { ...described, ...origin(referenceVideo) }
  } else if (referenceVideo?.saved) brief.mix.saved = referenceVideo.saved

  // One after the other, so the sources keep the order of the targets.
  for (const target of targets) {
    const found = await lookedAt(target)
    // A target that has only a saved entry is skipped too.
    if (!found) continue
    const { thumbnailUrl: _, shape: own, ...source } = found
    // The first shape found counts, and the reference comes before the targets.
    shape ??= own
    brief.mix.sources.push({ ...source, ...origin(target) })
  }
  // Also what a telephone shows, or an old camera, is upright or wide.
  if (shape && shape.w !== shape.h) brief.ratioId = shape.w < shape.h ? '9:16' : '16:9'
  return brief
}

export function isSameReference(
  a?: Partial<BriefMixSource> | null,
  b?: Partial<BriefMixSource> | null,
): boolean {
  // Two entries without a saved one are equal here and go on to the fields.
  if (!a || !b || a.saved?.id !== b.saved?.id) return false
  return (['sourcePath', 'sizeBytes', 'name', 'kind'] as const).every((field) => a[field] === b[field])
}
