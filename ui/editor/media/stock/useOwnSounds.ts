/*
 * Brings the editor's own sounds into the project, either by drag or at the playhead. A drag puts
 * a medium without a project file into the state at once, and dropped later adds the file or takes
 * the medium out again. Adding by button waits for the file first and then builds the clip.
 */
import { useRef } from 'react'
import { getOrMake } from '@/common/basics'
import { compositionOf } from '@/common/editing'
import { type MediaItem, mediaUsageCounts } from '@/common/project'
import { buildSfxClipActions, findSfxMedia, type SfxEntry, sfxMediaId, sfxMediaItem } from '@/common/sfx'
import { resolveSfxMedia, sfxPublicUrl } from '@/making/sfx'
import { currentProject } from '@/making/world/projects'
import { useEditor } from '@/ui/editor/state'
import { addInSight, meantUntilBusy } from '../inSight'

export function useOwnSounds() {
  const { dispatch, getState, inOneStep, playhead, view, zoom } = useEditor()
  // Kept in a ref so that copies under way outlast a render.
  const underway = useRef(new Map<string, Promise<MediaItem>>())

  /** Copied into the project once at a time. */
  const resolve = (entry: SfxEntry): Promise<MediaItem> => {
    // A medium without a path is one whose file hasn't been copied yet, so it doesn't count as
    // done.
    const known = findSfxMedia(getState(), entry.id)
    if (known?.path) return Promise.resolve(known)
    const projectPath = view.get().currentProjectPath
    // The entry is removed after success and failure alike, so a failed copy can be tried again.
    return getOrMake(underway.current, entry.id, () =>
      resolveSfxMedia(entry, { projectPath }).finally(() => underway.current.delete(entry.id)),
    )
  }

  const noteFile = ({ id: mediaId, path, assetUUID }: MediaItem) => {
    if (path) dispatch({ type: 'REPLACE_MEDIA_FILE', payload: { mediaId, path, updates: { assetUUID } } })
  }

  return {
    /** What a drag carries has to be a medium at once; nobody has put it anywhere yet. */
    drag(entry: SfxEntry, data: DataTransfer) {
      // Nothing may be awaited here: the browser accepts drag data only while the dragstart event
      // is handled.
      const { media } = getState()
      if (!findSfxMedia({ media }, entry.id))
        dispatch({ type: 'LOAD_MEDIA', payload: [...media, sfxMediaItem(entry, sfxPublicUrl(entry))] })
      data.setData('mediaId', sfxMediaId(entry.id))
      data.setData('mediaType', 'audio')
      data.effectAllowed = 'copy'
    },

    /** The sound's file follows to where it was let go; elsewhere nothing is left of it. */
    async dropped(entry: SfxEntry) {
      const state = getState()
      const mediaId = sfxMediaId(entry.id)
      if (findSfxMedia(state, entry.id)?.path) return
      // A missing count and a count of zero both mean that no clip uses the medium.
      if (!mediaUsageCounts(state).get(mediaId)) {
        dispatch({ type: 'LOAD_MEDIA', payload: state.media.filter(({ id }) => id !== mediaId) })
        return
      }
      noteFile(await resolve(entry))
    },

    /** Begins at the playhead. */
    async add(entry: SfxEntry) {
      // Time and film are taken before the wait, so the sound goes where it was ordered.
      const time = playhead.getEditTime()
      const film = compositionOf(currentProject.get()!)
      const isMeant = meantUntilBusy({ getState })
      const item = await resolve(entry)
      // Read after the wait, to include edits made meanwhile.
      const state = film.state()
      const known = findSfxMedia(state, entry.id)
      if (known && !known.path) noteFile(item)
      // Names the moment of the peak: a playhead at 10 and a peakS of 0.4 give 10.4.
      const requests = [{ sfx: entry.id, gainDb: 0, atS: time + entry.peakS }]
      const media = { [entry.id]: item }
      const actions = buildSfxClipActions({ state, requests, media, urlOf: sfxPublicUrl })
      addInSight({ apply: film.apply, getState: film.state, inOneStep, zoom }, actions, {}, isMeant())
    },
  }
}
