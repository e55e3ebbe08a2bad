/*
 * Defines the tool that sorts media into bins. It looks up the wanted media and bin first, then
 * hands the changes to the project as one list, so a new bin and its content come together. The
 * answer carries the id of the bin, which a later call can pass as bin_id.
 */
import { generateId } from '@/common/basics'
import { ROOT_BIN_ID } from '@/common/project'
import type { AgentTool } from '../types'
import { mediumNamed, oneNamed, refuse } from './input'

const moves = (mediaIds: readonly string[], binId: string) =>
  mediaIds.map((mediaId) => ({ type: 'MOVE_MEDIA_TO_BIN', payload: { mediaId, binId } }) as const)

/** Bins of the panel itself name no other, or the one for all media. */
const placeOf = (parentId?: string | null) => parentId || ROOT_BIN_ID

export const manageBin: AgentTool = {
  name: 'manage_bin',
  description:
    'Sort media into bins (folders of the media panel): "create" makes a bin with name, inside of bin_id if given, and moves media_ids into it; "move" moves media_ids into the bin with bin_id or name. Bins and media ids come from list_state.',
  input: {
    action: { type: 'string', enum: ['create', 'move'] },
    name: { type: 'string' },
    bin_id: { type: 'string' },
    media_ids: { type: 'array', items: { type: 'string' } },
  },
  required: ['action'],
  changes: true,
  run(project, { action, name, bin_id: binId, media_ids: given }) {
    const state = project.state()
    // Looked up before the first change, so names that were given become ids here.
    const mediaIds = (given ?? []).map((wanted: string) => mediumNamed(state, wanted).id)
    const bin = binId && oneNamed(state.mediaBins, binId, 'bin')
    if (action === 'create') {
      const title = (name ?? '').trim()
      if (!title) refuse('name is required to create a bin')
      // The same name but for case, below the same parent, is the same bin: "fotos" beside "Fotos"
      // fills that one.
      const present = state.mediaBins.find(
        (one) => one.name.toLowerCase() === title.toLowerCase() && placeOf(one.parentId) === placeOf(bin?.id),
      )
      const id = present?.id ?? generateId('bin')
      const payload = { id, name: title, ...(bin && { parentId: bin.id }) }
      // CREATE_BIN has to come before the moves, which refer to its id.
      project.apply([...(present ? [] : [{ type: 'CREATE_BIN', payload } as const]), ...moves(mediaIds, id)])
      const told = present ? { note: `bin "${present.name}" was there already` } : { created: title }
      return { ...told, bin_id: id, moved: mediaIds.length }
    }
    if (mediaIds.length === 0) refuse('media_ids is required for move')
    // With both given, bin_id wins over name.
    const { id } = bin || oneNamed(state.mediaBins, name ?? '', 'bin')
    project.apply(moves(mediaIds, id))
    return { bin_id: id, moved: mediaIds }
  },
}
