import type { TimelineClip } from './clip'
import { clipFieldsWhere, dropFields } from './clipFields'

const PARTNERS = clipFieldsWhere('ties', 'partner')

/** A clip that was once linked to itself has no partner; it would follow its own edits twice. */
export function linkedToOthers(clip: TimelineClip): TimelineClip {
  const own = PARTNERS.filter((name) => clip[name] && clip[name] === clip.id)
  return own.length > 0 ? dropFields(clip, own) : clip
}
