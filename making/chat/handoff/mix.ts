/*
 * Adds what the attached videos yield to the brief of a run. The attachments are split by slot
 * into one reference and a list of targets, `buildBriefMix` works on them, and its result is laid
 * over the brief. Without attachments the same brief comes back and the generation module isn't
 * loaded.
 */
import { clipsOfFilm, type EditorState } from '@/common/project'
import type { StoredAttachment } from '../messages'

const sourceOf = ({ sourcePath, fileName, sourceUrl, saved }: StoredAttachment) => ({
  path: sourcePath,
  name: fileName,
  ...(sourceUrl && { sourceUrl }),
  ...(saved ? { saved: saved as { id: string; name?: string } } : {}),
})

interface Ordered {
  ratioId?: string
  chosen?: { fields: readonly string[] }
}

export async function withVideos<Brief extends Ordered>(
  brief: Brief,
  attachments: readonly StoredAttachment[] = [],
  film?: EditorState,
): Promise<Brief> {
  if (attachments.length === 0) return brief
  const { buildBriefMix } = await import('@/making/generation')
  const reference = attachments.find(({ slot }) => slot === 'reference')
  const targets = attachments.filter(({ slot }) => slot === 'target').map(sourceOf)
  // `ratioId` is taken out so that spreading `mix` can't overwrite the brief's. An untouched
  // "16:9" without a film gives way to the videos' "9:16"; a "1:1" stays.
  const { ratioId, ...mix } = await buildBriefMix({
    referenceVideo: reference && sourceOf(reference),
    targets,
  })
  // Who has chosen a shape, or another than the usual one, or has clips of one, wants that, whatever the videos have.
  const isAlone = !film || clipsOfFilm(film).length === 0
  const isOpen = isAlone && brief.ratioId === '16:9' && !brief.chosen?.fields.includes('ratioId')
  return { ...brief, ...mix, ...(ratioId && isOpen && { ratioId }) }
}
