import { withTexts } from '@/common/media'
import type { TimelineClip } from './clip'
import { clipFieldsWhere, dropFields } from './clipFields'

/** What linking two properties once wrote: the other clip by its title, which changes with its words. */
const LINK = /^thisComp\.layer\(("(?:[^"\\]|\\.)*")\)(\..* - value)$/

/** A clip with the code of its expressions changed. */
export function withCode(clip: TimelineClip, change: (code: string) => string): TimelineClip {
  const old = clip.props?.expressions
  const expressions = withTexts(old, (text, field) => (field === '__customCode' ? change(text) : text))
  return expressions === old ? clip : { ...clip, props: { ...clip.props, expressions } }
}

/** Linked properties of older projects name clips by their ids. */
export const linkedById = (clip: TimelineClip, beside: readonly TimelineClip[]) =>
  withCode(clip, (code) => {
    const [, text, property] = LINK.exec(code) ?? []
    const called: unknown = text && JSON.parse(text)
    const named = beside.filter(({ id, title, name }) => id === called || (title || name) === called)
    return text && named.length === 1 ? `thisComp.layer(${JSON.stringify(named[0]!.id)})${property}` : code
  })

const PARTNERS = clipFieldsWhere('ties', 'partner')

/** A clip that was once linked to itself has no partner; it would follow its own edits twice. */
export function linkedToOthers(clip: TimelineClip): TimelineClip {
  const own = PARTNERS.filter((name) => clip[name] && clip[name] === clip.id)
  return own.length > 0 ? dropFields(clip, own) : clip
}
