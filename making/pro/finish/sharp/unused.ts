import { clipsOfFilm, type EditorState } from '@/common/project'
import { desktop } from '@/host/bridge'
import type { SharpEntry, SharpPiece } from './types'

interface Film {
  projectPath: string
  state(): Promise<EditorState>
}

async function drop(piece: SharpPiece | null, { projectPath, state }: Film) {
  if (!piece || piece.from === 'project') return
  const isShown = clipsOfFilm(await state()).some(({ mediaId }) => mediaId === piece.saved.id)
  if (!isShown) await desktop().assetAPI.remove(projectPath, piece.saved.id, true)
}

/** Takes pieces out of the project that were loaded for cuts which the film no longer has, also those still on their way. */
export function dropUnused(film: Film, entries: readonly Pick<SharpEntry, 'piece'>[]): void {
  for (const { piece } of entries)
    void piece
      .then((loaded) => drop(loaded, film))
      .catch((error) => console.warn('[sharpPieces] an unused piece stays:', error))
}
