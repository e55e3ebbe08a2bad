import { isRecord, mean } from '@/common/basics'
import type { OpenProject } from '@/common/editing'
import { type MediaItem, mediaItemOfAsset } from '@/common/project'
import { inWords } from '@/common/reasons'
import { type DesktopApi, desktop } from '@/host/bridge'
import type { StoredAttachment } from '../messages'
import { readSavedText } from '../saved'

type Api = Pick<DesktopApi, 'assetAPI'>

/** Longer films tell their rhythm by their beginning. */
const RHYTHM_WITHIN_S = 120
/** Characters: a local model reads no whole report. */
const MOST_FINDINGS = 3000

async function imported(
  project: OpenProject,
  { path, name }: { path: string; name: string },
  { assetAPI }: Api,
): Promise<MediaItem> {
  const { uuids } = await assetAPI.ofFile(project.path, path)
  const known = project.state().media.find(({ id }) => uuids.includes(id))
  // Its card may have been removed; the tools find only what is listed.
  if (known?.removed)
    project.apply([{ type: 'UPDATE_MEDIA', payload: { mediaId: known.id, updates: { removed: undefined } } }])
  if (known) return known
  const answer = await assetAPI.import(project.path, path, 'copy', { type: 'video' })
  if (!answer.success) throw new Error(answer.error)
  const item = { ...mediaItemOfAsset(answer.uuid, answer.metadata, project.path, undefined), name }
  project.apply([{ type: 'ADD_MEDIA', payload: item }], { label: 'Video importieren' })
  return item
}

/** How a film is cut that the user wants to be followed. */
async function rhythmOf(path: string): Promise<string> {
  const found = await desktop()
    .ffmpegEncodeAPI.shotStarts(path, { startS: 0, durS: RHYTHM_WITHIN_S })
    .catch(() => null)
  const times = found?.success ? found.times : []
  const shots = times.slice(1).map((time, index) => time - times[index]!)
  if (shots.length === 0) return 'it has no cuts'
  const pace = mean(shots).toFixed(1)
  return `its cuts come at ${times.map((time) => time.toFixed(1)).join(', ')} s, a shot lasts ${pace} s on average`
}

/** What a saved item says of its video, or of the style that it is; empty for what was never saved. */
async function findingsIn(saved: unknown): Promise<string> {
  if (!isRecord(saved) || typeof saved.id !== 'string') return ''
  const text = await readSavedText(saved.id, 'summary').catch(() => '')
  return text.trim() && `\n  What is known of it already:\n${text.trim().slice(0, MOST_FINDINGS)}`
}

/**
 * Brings attached videos among the project's media and answers what the model has to know; one that can't be had is
 * told.
 */
export async function takeMaterial(
  project: OpenProject,
  attachments: readonly StoredAttachment[],
  api: Api,
  tell: (text: string) => void,
): Promise<string | null> {
  const lines: string[] = []
  for (const { slot, fileName, sourcePath, saved } of attachments)
    try {
      const findings = await findingsIn(saved)
      if (!sourcePath) lines.push(`- "${fileName}" is a style to follow.${findings}`)
      else if (slot === 'reference') {
        const rhythm = await rhythmOf(sourcePath)
        lines.push(
          `- "${fileName}" is only the example to follow, never put it into the film: ${rhythm}.${findings}`,
        )
      } else {
        const { id, duration = 0 } = await imported(project, { path: sourcePath, name: fileName }, api)
        lines.push(`- "${fileName}" is the medium ${id}, ${duration.toFixed(1)} s long.${findings}`)
      }
    } catch (error) {
      tell(`„${fileName}“ konnte nicht übernommen werden: ${inWords(error)}`)
    }
  return lines.length > 0 ? `The user attached these videos to this request:\n${lines.join('\n')}` : null
}
