import type { StoredAttachment } from '../messages'

const sourceOf = ({ sourcePath, fileName, sourceUrl, saved }: StoredAttachment) => ({
  path: sourcePath,
  name: fileName,
  ...(sourceUrl && { sourceUrl }),
  ...(saved ? { saved: saved as { id: string; name?: string } } : {}),
})

const USUAL_RATIO = '16:9'

/** An order for a film, with what the attached videos add to it. */
export async function withVideos<Brief extends { ratioId?: string }>(
  brief: Brief,
  attachments: readonly StoredAttachment[] = [],
): Promise<Brief> {
  if (attachments.length === 0) return brief
  const { buildBriefMix } = await import('@/making/generation')
  const reference = attachments.find(({ slot }) => slot === 'reference')
  const targets = attachments.filter(({ slot }) => slot === 'target').map(sourceOf)
  const { ratioId, ...mix } = await buildBriefMix({
    referenceVideo: reference && sourceOf(reference),
    targets,
  })
  // Who has chosen another shape than the usual one wants that, whatever the videos have.
  return { ...brief, ...mix, ...(ratioId && brief.ratioId === USUAL_RATIO && { ratioId }) }
}
