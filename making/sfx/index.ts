import { messageOf } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import { toLocalMediaUrl } from '@/common/media'
import type { EditorState, MediaItem, TransitionSfx } from '@/common/project'
import {
  buildSfxClipActions,
  findSfxMedia,
  getSfxById,
  leftoverSfxActions,
  removeSfxForClipActions,
  type SfxEntry,
  type SfxRequest,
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
  state: Pick<EditorState, 'tracks' | 'media' | 'compositions' | 'activeCompositionId'>
  now?: () => number
}

/** Edits that place sounds, their files brought into the project first. */
async function resolveSfxRequests({
  requests,
  state,
  now,
  ...place
}: SfxOrder & { requests: readonly SfxRequest[] }): Promise<EditorAction[]> {
  const media: Record<string, MediaItem> = {}
  for (const { sfx, id } of requests) {
    const entry = getSfxById(sfx ?? id)
    if (!entry || media[entry.id] || findSfxMedia(state, entry.id)) continue
    try {
      media[entry.id] = await resolveSfxMedia(entry, place)
    } catch (error) {
      console.warn('[sfxLibrary] could not resolve', entry.id, messageOf(error))
    }
  }
  return buildSfxClipActions({ state, requests, media, urlOf: sfxPublicUrl, now })
}

/** Edits that give a clip the sound of the transition into it, in place of the one it has. */
export async function setTransitionSfxActions({
  clipId,
  sfx,
  state,
  ...order
}: SfxOrder & { clipId: string; sfx?: TransitionSfx | null }): Promise<EditorAction[]> {
  const next = sfx ? getSfxById(sfx.id) : null
  const removal = [...removeSfxForClipActions(state, clipId), ...leftoverSfxActions(state, clipId, next?.id)]
  if (!sfx || !next) return removal
  const requests = [{ sfx: sfx.id, gainDb: sfx.gainDb, clipId }]
  return [
    ...removal,
    ...(await resolveSfxRequests({ ...order, requests, state: stateWithoutSfxFor(state, clipId) })),
  ]
}
