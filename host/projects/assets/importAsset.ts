/*
 * Brings one media file into a project and answers with its record or with a failure. The file's
 * kind is settled first, then its facts are probed, the file is placed or linked, a picture gets a
 * display copy, and the index entry is written last. A note on disk covers the time in which
 * placed files have no record yet, and a failure after placing undoes the placement. The caller's
 * facts only fill in what probing leaves open.
 */
import { randomUUID } from 'node:crypto'
import { stat } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { pick } from '@/common/basics'
import { isShownByPages, type MediaFacts } from '@/common/media'
import type { AssetFacts, AssetRecord, ImportMode, MediaKind } from '@/common/project'
import { NO_FFMPEG } from '@/common/reasons'
import type { Failure } from '@/common/results'
import { codeOf, expectFile, failed, isEqualOrUnder, mayFail } from '@/host/ground'
import { ffmpegHandler, generateDisplayVersion, readableExtension, readTraits } from '@/host/media'
import { calculateChecksum, determineAssetType, kindOfFile, placeFile, placeReadable } from './assetFile'
import { changeIndex } from './assetIndex'
import { noteImport } from './imports'

/**
 * The flag is set for an unknown type, a missing FFmpeg and a conversion that failed without a
 * system error code. Other failures, such as a disk that refuses, come without it.
 */
type ImportAnswer =
  | { success: true; uuid: string; metadata: AssetRecord }
  | (Failure & { /** No copy of the file can be made. */ unreadable?: true })

const unreadable = (error: string) => ({ ...failed(error), unreadable: true as const })

/** A file that no copy can be made of. */
class UnreadableError extends Error {
  override message = 'Die Datei ist beschädigt oder hat ein unbekanntes Format.'
}

/** Looks again each time: people install it while the program runs. */
const lacksFfmpeg = async () => !ffmpegHandler.initialized && !(await ffmpegHandler.initialize())

/**
 * Stands in for the note's remover, so that the cleanup below can call it either way.
 */
const nothing = async () => {}
const NO_DISPLAY = { display_path: null, display_width: null, display_height: null }

export async function importAsset(
  projectPath: string,
  source: string,
  mode: ImportMode = 'copy',
  facts: AssetFacts = {},
  mediaId?: string,
): Promise<ImportAnswer> {
  // A given id keeps its key in the index, so the new record replaces the former one.
  const uuid = mediaId ?? randomUUID()
  // With the id "abc", a file abc.mp4 that already lies in the project keeps that name. One from
  // elsewhere becomes "abc_" and the current milliseconds, so it can't overwrite the former file.
  const isInPlace = isEqualOrUnder(source, projectPath) && basename(source, extname(source)) === mediaId
  // Whoever goes back to the file that a medium had before finds it there.
  const name = mediaId && !isInPlace ? `${mediaId}_${Date.now()}` : uuid
  console.log(`[AssetRegistry] Importing asset: ${source} (mode: ${mode})`)
  // Judged before the disk is asked for the file; the kind that gets recorded comes from
  // kindOfFile further down.
  const named = determineAssetType(source)
  if (named === 'unknown') return unreadable('Unbekannter Dateityp')
  // A healthy film would seem to hold neither picture nor sound.
  if ((named !== 'image' || !isShownByPages(source)) && (await lacksFfmpeg())) return unreadable(NO_FFMPEG)

  try {
    await expectFile(source)
    const { size } = await stat(source)
    const type = (await kindOfFile(source)) as MediaKind
    const readable = await readableExtension(source, type)
    const probed = type === 'image' ? null : await probe(source)
    // Both read the same bytes, so the disk is asked once.
    const stop = new AbortController()
    // Hashing the source beside the copying is right only when the copy has the same bytes. A
    // converted file differs, so its checksum has to wait until it exists.
    const hashing = mode === 'copy' && !readable ? calculateChecksum(source, stop) : null
    // If placing fails first, nobody awaits this promise, and its rejection would count as
    // unhandled. The await further down still gets the error.
    hashing?.catch(() => {})
    // The note carries the name of the new file, not the bare id, so clearing up after an
    // interrupted exchange looks for the new files.
    const removeNote = mode === 'link' && !readable ? nothing : await noteImport(projectPath, name)
    const placing = readable
      ? placeReadable(projectPath, source, name + readable, type)
      : placeFile(projectPath, source, name + extname(source), type, mode)
    const placed = await placing.catch(async (error) => {
      stop.abort()
      await removeNote()
      // Without a code, it isn't a disk that refuses.
      throw readable && !codeOf(error) ? new UnreadableError() : error
    })
    try {
      const { localPath } = placed
      const file = localPath ? join(projectPath, localPath) : source
      // A medium that is only linked has no local path and gets no checksum.
      const checksum = localPath ? await (hashing ?? calculateChecksum(file)) : null
      // After a conversion, the checksum above belongs to the converted file; this one still
      // identifies what was imported.
      const ofSource = readable ? { source_checksum: await calculateChecksum(source) } : null
      const shrink = async () => (type === 'image' ? generateDisplayVersion(file, projectPath, uuid) : null)
      // Null for sound and film, and a failed display copy, both end in the empty values; neither
      // stops the import.
      const display =
        (await mayFail('[AssetRegistry] Display-version generation failed (using original):', shrink)) ??
        NO_DISPLAY
      // The size is that of the source, even where a converted file was placed.
      const metadata: AssetRecord = {
        uuid,
        type,
        original_path: source,
        filename: basename(source),
        imported_at: new Date().toISOString(),
        ...describe(type, probed, facts ?? {}, display),
        storage: localPath ? 'internal' : 'external',
        local_path: localPath,
        proxy_available: false,
        proxy_path: null,
        ...pick(display, ['display_path', 'display_width', 'display_height']),
        thumbnail_count: 0,
        checksum,
        ...ofSource,
        size,
      }
      await changeIndex(projectPath, (index) => {
        index.assets[uuid] = metadata
      })
      // Comes after the index is written: a moved file's source may go only once a record names
      // its new place. If that fails, the import still counts.
      await mayFail('[AssetRegistry] Could not remove the moved file:', () => placed.finish())
      console.log(`[AssetRegistry] Asset imported successfully: ${uuid}`)
      return { success: true, uuid, metadata }
    } catch (error) {
      await placed.undo()
      throw error
    } finally {
      // Runs after the undoing, too, so a program killed in between leaves the note for the next
      // start.
      await removeNote()
    }
  } catch (error) {
    console.error('[AssetRegistry] Error importing asset:', error)
    return error instanceof UnreadableError ? unreadable(error.message) : failed(error)
  }
}

async function probe(path: string): Promise<MediaFacts | null> {
  // A rejection becomes an ordinary failure here, so the import goes on without probed facts. The
  // closer look replaces the traits and is taken only if the first answer had some.
  const answer = await ffmpegHandler.getVideoMetadata(path).catch(failed)
  // A look finds out what is stored in halves, how bright HDR pictures are, and where pages can't begin.
  if (answer.success) return answer.traits ? { ...answer, traits: await readTraits(path) } : answer
  console.warn('[AssetRegistry] Could not extract FFmpeg metadata:', answer.error || 'FFprobe failed')
  return null
}

/** The file's own facts first, then the caller's; a picture's size can come from its display copy. */
function describe(
  type: MediaKind,
  probed: MediaFacts | null,
  facts: AssetFacts,
  display: { display_width: number | null; display_height: number | null },
) {
  // A probed 0 counts as unknown and gives way to the caller's value.
  const [width, height] = [probed?.width || facts.width, probed?.height || facts.height]
  const isPlayed = type !== 'image'
  const duration = probed?.duration || facts.duration || null
  // A film or sound that couldn't be probed lasts as long as the caller says, or else 5 seconds;
  // one that was probed without a duration may end up with null. The resolution, such as
  // 1920x1080, is built only for played media and never from the display copy.
  return {
    duration: isPlayed && !probed ? facts.duration || 5 : duration,
    width: width || display.display_width || null,
    height: height || display.display_height || null,
    resolution: (isPlayed && width && height ? `${width}x${height}` : facts.resolution) || null,
    codec: probed?.codec || facts.codec || null,
    pixelFormat: probed?.pixelFormat || null,
    container: probed?.format || null,
    ...(probed?.traits && { traits: probed.traits }),
    bitrate: probed?.bitrate || facts.bitrate || null,
    fps: probed?.fps || facts.fps || null,
    audio_codec: probed?.audioCodec || null,
    channels: probed?.audioChannels || null,
    sample_rate: probed?.audioSampleRate || null,
  }
}
