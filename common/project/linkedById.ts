import { isRecord } from '@/common/basics'
import type { ClipExpression, TimelineClip } from './clip'
import { clipFieldsWhere, dropFields } from './clipFields'

/** What linking two properties once wrote: the other clip by its title, which changes with its words. */
const LINK = /^thisComp\.layer\(("(?:[^"\\]|\\.)*")\)(\..* - value)$/

function byId(expression: ClipExpression, beside: readonly TimelineClip[]): ClipExpression {
  const code = isRecord(expression?.params) ? expression.params.__customCode : undefined
  const [, text, property] = (typeof code === 'string' && LINK.exec(code)) || []
  if (!text) return expression
  const name: unknown = JSON.parse(text)
  const named = beside.filter(({ id, title, name: own }) => id === name || (title || own) === name)
  if (named.length !== 1) return expression
  const __customCode = `thisComp.layer(${JSON.stringify(named[0]!.id)})${property}`
  return { ...expression, params: { ...expression.params, __customCode } }
}

/** Linked properties of older projects name clips by their ids. */
export function linkedById(clip: TimelineClip, beside: readonly TimelineClip[]): TimelineClip {
  const expressions = isRecord(clip.props) ? clip.props.expressions : undefined
  if (!isRecord(expressions)) return clip
  const linked = Object.entries(expressions).map(([name, expression]) => [name, byId(expression, beside)])
  return { ...clip, props: { ...clip.props, expressions: Object.fromEntries(linked) } }
}

const PARTNERS = clipFieldsWhere('ties', 'partner')

/** A clip that was once linked to itself has no partner; it would follow its own edits twice. */
export function linkedToOthers(clip: TimelineClip): TimelineClip {
  const own = PARTNERS.filter((name) => clip[name] && clip[name] === clip.id)
  return own.length > 0 ? dropFields(clip, own) : clip
}
