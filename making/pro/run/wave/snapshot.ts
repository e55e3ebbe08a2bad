import { mayFail, thousandths } from '@/common/basics'
import { canvasOf, type EditorState } from '@/common/project'
import { textOf } from '@/common/text'
import type { GatewayProjectState } from '@/making/pro/gateway'
import { readFilm } from '@/making/world/projects'

function kindOf(type: string | undefined, name: string): string {
  if ((!type || type === 'audio') && name.trim().toLowerCase() === 'music') return 'music'
  return type === 'caption' ? 'text' : type || 'video'
}

export function snapshotForGateway(state: EditorState): GatewayProjectState {
  const names = new Map(state.media.map(({ id, name }) => [id, name]))
  const { width, height } = canvasOf(state)
  return {
    tracks: state.tracks.map((track) => ({
      id: track.id,
      name: track.name ?? '',
      kind: kindOf(track.type, track.name ?? ''),
      clips: track.clips
        .filter(({ disabled }) => !disabled)
        .map((clip) => {
          const { id, title, type, start, duration, mediaId, inPoint, outPoint } = clip
          const source = mediaId ? names.get(mediaId) : undefined
          const begin = inPoint ?? 0
          return {
            id,
            title: title || textOf(clip) || id,
            kind: type || track.type || 'video',
            start: thousandths(start),
            end: thousandths(start + duration),
            ...(source && { source }),
            ...((inPoint !== undefined || outPoint !== undefined) && {
              in: thousandths(begin),
              out: thousandths(outPoint ?? begin + duration),
            }),
            props: {},
          }
        }),
    })),
    canvas: { aspect: state.canvasSettings?.aspectRatio || `${width}:${height}`, width, height },
  }
}

/** Null without a project, or when it can't be read. */
export async function snapshotProject(project: { projectPath: string } | null): Promise<EditorState | null> {
  if (!project) return null
  return mayFail('[ProPipeline] could not snapshot the project:', () => readFilm(project.projectPath))
}
