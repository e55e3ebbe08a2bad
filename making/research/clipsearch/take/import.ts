/*
 * Brings a chosen candidate into the project and describes the result in one shape, whichever way
 * it came. importCandidate picks one of three ways: the import for stock, a picture download, or a
 * video section that is fetched and then cut or imported as it is. Each way throws when no id
 * comes back, so a caller that gets an Imported can rely on its id.
 */
import { clock } from '@/common/time'
import type { SearchDeps } from '../deps/types'
import { withPictureRetry } from '../session'
import type { ClipCandidate, InsertSlot, PickedMedia, VideoSection } from '../types'
import { fetchSection } from '../video/fetch'

/** A file that is in the project now, and for people which part of the video it is. */
export interface Imported {
  media: Omit<PickedMedia, 'webSource' | 'marks' | 'subjectBox' | 'keepBox' | 'graphic' | 'textWords'>
  where: string
}

type Order = [slot: InsertSlot, candidate: ClipCandidate, projectPath: string, deps: SearchDeps]

async function importStock(...[slot, candidate, projectPath, deps]: Order) {
  const { kind, stock, title, thumbnail } = candidate
  const type = kind === 'picture' ? 'image' : 'video'
  const asset = await deps.importStockAsset!({ ...stock!, type }, projectPath)
  if (!asset.id) throw new Error('Der Fund ließ sich nicht laden')
  // The stretch that was looked at, or is looked for now.
  const part = type === 'video' ? await fetchSection(slot, candidate, deps).catch(() => null) : null
  // A start of 0 becomes undefined and the field is left out, just as when no section could be
  // fetched. The section is an extra here: its failure doesn't fail the import.
  const partStartS = part?.section.startS || undefined
  return {
    media: {
      id: asset.id,
      url: asset.url,
      path: asset.assetPath,
      type,
      width: asset.width ?? candidate.width ?? null,
      height: asset.height ?? candidate.height ?? null,
      duration: type === 'image' ? 0 : (asset.duration ?? candidate.duration ?? 0),
      ...(partStartS && { partStartS }),
      title,
      thumbnail,
      attribution: asset.attribution,
    },
    where: '',
  } satisfies Imported
}

async function importPicture(candidate: ClipCandidate, projectPath: string, { downloadPicture }: SearchDeps) {
  const { mediaUrl, title, thumbnail, credit, url } = candidate
  // Without downloadPicture this gives undefined rather than an error, so nothing is repeated and
  // the check below throws.
  const file = await withPictureRetry(async () => downloadPicture?.(projectPath, mediaUrl!))
  if (!file?.id) throw new Error('Das Bild ließ sich nicht laden')
  const { id, path, width = null, height = null, hash } = file
  const attribution = credit || url
  return {
    media: {
      id,
      url: file.url,
      path,
      width,
      height,
      hash,
      type: 'image',
      duration: 0,
      title,
      thumbnail,
      attribution,
    },
    where: '',
  } satisfies Imported
}

async function importVideo(...[slot, candidate, projectPath, deps]: Order) {
  const { section, span, path, at, whole, title, trim } = await fetchSection(slot, candidate, deps)
  // Fetching can take a while; a search that was cancelled meanwhile must stop before the clip is
  // written into the project.
  deps.signal?.throwIfAborted()
  const { cutSection, importFile } = deps
  // The span's start lies at the position "at" within the fetched file: a span from 12 to 18 s
  // with at = 2 is cut from 2 to 8.
  const length = span.endS - span.startS
  // Without cutSection the file goes in as it was fetched, even when trim or whole asks for a cut.
  const isCut = (trim || whole) && cutSection !== undefined
  const file = isCut
    ? await cutSection(projectPath, path, { startS: at, endS: at + length })
    : await importFile?.(projectPath, path, 'video')
  if (!file?.id) throw new Error('could not bring the clip into the project')
  const how = whole && isCut ? `${section.how}, aus dem ganzen Video geschnitten` : section.how
  const shown: VideoSection = { ...section, how }
  const { frameSize, thumbnail, url } = candidate
  // Width and height come from the same place, so that the file's width is never paired with the
  // candidate's height.
  const size = file.width ? { width: file.width, height: file.height ?? null } : frameSize
  return {
    media: {
      id: file.id,
      url: file.url,
      path: file.path,
      width: size?.width ?? null,
      height: size?.height ?? null,
      type: 'video',
      duration: file.duration || section.endS - section.startS,
      title: candidate.title || title,
      attribution: url,
      sourceUrl: url,
      thumbnail,
      section: shown,
    },
    where: `${clock(section.startS)}–${clock(section.endS)}, ${how}`,
  } satisfies Imported
}

export function importCandidate(...order: Order): Promise<Imported> {
  const [, candidate, projectPath, deps] = order
  // Stock is checked first because such candidates also have a kind; without importStockAsset they
  // take the usual way of that kind.
  if (candidate.stock && deps.importStockAsset) return importStock(...order)
  return candidate.kind === 'picture' ? importPicture(candidate, projectPath, deps) : importVideo(...order)
}
