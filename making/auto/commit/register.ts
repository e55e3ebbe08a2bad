import type { EditorState, MediaKind } from '@/common/project'
import { registerFile } from '@/making/world/media'
import type { AutoAssets, StoredFile } from '../records'

/** Brings the files that the film uses among the project's media; what was only tried stays in the run's folder. */
export async function registerAssets(
  projectPath: string,
  assets: AutoAssets,
  { media }: Pick<EditorState, 'media'>,
): Promise<AutoAssets> {
  const known = new Set(media.map(({ id }) => id))
  async function registered<Asset extends StoredFile & { kind?: 'video' | 'image' }>(
    files: Record<string, Asset>,
    kind?: MediaKind,
  ): Promise<Record<string, Asset>> {
    const done: Record<string, Asset> = {}
    // One after the other: each changes the same list of files.
    for (const [id, asset] of Object.entries(files)) {
      const isKnown = known.has(asset.mediaId)
      const file = isKnown ? null : await registerFile(projectPath, asset.path, kind ?? asset.kind ?? 'video')
      done[id] = file ? { ...asset, mediaId: file.id, path: file.path, url: file.url } : asset
    }
    return done
  }
  return {
    shots: await registered(assets.shots),
    lines: await registered(assets.lines, 'audio'),
    sfx: await registered(assets.sfx, 'audio'),
  }
}
