import { type EditorAction, heldClips } from '@/common/editing'
import { toLocalMediaUrl } from '@/common/media'
import { clipsOfFilm, type EditorState, type MediaItem, type TransitionSfx } from '@/common/project'
import {
  buildSfxClipActions,
  findSfxMedia,
  getSfxById,
  isSfxOf,
  leftoverSfxActions,
  removeSfxForClipActions,
  type SfxEntry,
  sfxMediaItem,
  stateWithoutSfxFor,
} from '@/common/sfx'
import type { DesktopApi } from '@/host/bridge'

/** Where a sound lies beside the pages. */
export function sfxPublicUrl({ file }: SfxEntry, base = './'): string {
  const path = `${base}sfx/${file}`
  return typeof document === 'undefined' ? path : new URL(path, document.baseURI).href
}

interface ProjectPlace {
  projectPath?: string | null
  api?: Pick<DesktopApi, 'sfx'>
}

/** The sound as a medium: copied into the project, or as it lies beside the pages. */
export async function resolveSfxMedia(
  entry: SfxEntry,
  { projectPath, api = globalThis.desktopApi }: ProjectPlace,
): Promise<MediaItem> {
  if (projectPath && api) {
    const answer = await api.sfx.import(projectPath, entry.file)
    if (answer.success) {
      const { path, uuid } = answer
      return {
        ...sfxMediaItem(entry, toLocalMediaUrl(path)!),
        path,
        ...(uuid && { assetUUID: uuid }),
      }
    }
    console.warn('[sfxLibrary] sfx:import failed, using the served file:', answer.error)
  }
  return sfxMediaItem(entry, sfxPublicUrl(entry))
}

interface SfxOrder extends ProjectPlace {
  /** Read again when the sound's file is there. */
  state: () => Pick<EditorState, 'tracks' | 'media' | 'compositions' | 'activeCompositionId'>
  clipId: string
  sfx?: TransitionSfx | null
}

/** Edits that give a clip the sound of the transition into it, in place of the one it has. */
export async function setTransitionSfxActions({
  clipId,
  sfx,
  state,
  ...place
}: SfxOrder): Promise<EditorAction[]> {
  const entry = sfx ? getSfxById(sfx.id) : null
  const isNew = entry && !findSfxMedia(state(), entry.id)
  const media = isNew ? { [entry.id]: await resolveSfxMedia(entry, place) } : {}
  const now = state()
  const held = heldClips(now.tracks)
  if (clipsOfFilm(now).some((clip) => isSfxOf(clipId)(clip) && held.has(clip.id)))
    throw new Error('Der bisherige ist gesperrt.')
  const removal = [...removeSfxForClipActions(now, clipId), ...leftoverSfxActions(now, clipId, entry?.id)]
  if (!entry) return removal
  const order = { requests: [{ sfx: entry.id, gainDb: sfx!.gainDb, clipId }], media, urlOf: sfxPublicUrl }
  return [...removal, ...buildSfxClipActions({ ...order, state: stateWithoutSfxFor(now, clipId) })]
}
