import { generateId } from '@/common/basics'
import { type EditorState, listedMedia, type MediaBin } from '@/common/project'
import type { AgentTool } from '../types'
import { listed, refuse } from './input'

function findBin({ mediaBins }: EditorState, binId: string | undefined, name: string | undefined): MediaBin {
  const wanted = String(name ?? '')
    .trim()
    .toLowerCase()
  const found = mediaBins.filter((bin) =>
    binId ? bin.id === binId : wanted !== '' && bin.name.toLowerCase() === wanted,
  )
  if (found.length > 1)
    refuse(`several bins are named "${name}" (${listed(found.map(({ id }) => id))}) — pass bin_id`)
  const known = listed(mediaBins.map((bin) => `${bin.id} "${bin.name}"`)) || 'none'
  return found[0] ?? refuse(`bin ${binId ?? `"${name}"`} not found. Bins: ${known}`)
}

const moves = (mediaIds: readonly string[], binId: string) =>
  mediaIds.map((mediaId) => ({ type: 'MOVE_MEDIA_TO_BIN', payload: { mediaId, binId } }) as const)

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
    const mediaIds: string[] = given ?? []
    const known = new Set(listedMedia(state.media).map(({ id }) => id))
    const unknown = listed(mediaIds.filter((id) => !known.has(id)))
    if (action === 'create') {
      const title = (name ?? '').trim()
      if (!title) refuse('name is required to create a bin')
      if (binId && !state.mediaBins.some(({ id }) => id === binId)) refuse(`bin ${binId} not found`)
      if (unknown) refuse(`unknown media ids: ${unknown}`)
      const present = state.mediaBins.find(
        (bin) => bin.name.toLowerCase() === title.toLowerCase() && (bin.parentId ?? '') === (binId ?? ''),
      )
      if (present) {
        project.apply(moves(mediaIds, present.id))
        return { bin_id: present.id, moved: mediaIds.length, note: `bin "${present.name}" was there already` }
      }
      const id = generateId('bin')
      const payload = { id, name: title, ...(binId && { parentId: binId }) }
      project.apply([{ type: 'CREATE_BIN', payload }, ...moves(mediaIds, id)])
      return { created: title, bin_id: id, moved: mediaIds.length }
    }
    if (mediaIds.length === 0) refuse('media_ids is required for move')
    const bin = findBin(state, binId, name)
    if (unknown) refuse(`media not found: ${unknown}`)
    project.apply(moves(mediaIds, bin.id))
    return { bin_id: bin.id, moved: mediaIds }
  },
}
