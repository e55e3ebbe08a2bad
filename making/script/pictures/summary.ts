import type { Shot } from '../records'
import { cleanText } from '../words/values'

/** A picture on one line, for a list of those that are taken. */
export function pictureSummary(shot: Partial<Shot> & { subject_action?: string }): string {
  const looks = [shot.framing, shot.facing, shot.viewpoint].filter(Boolean).join('/') || 'unframed'
  const camera = cleanText(shot.camera)
  const action = [shot.subjectAction, shot.subject_action, shot.action]
    .map((text) => cleanText(text))
    .find(Boolean)
  if (!action) return ''
  return `${looks}${camera && `, camera ${camera}`} — ${action}`
}
