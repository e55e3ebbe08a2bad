import { jsonOrNull } from '@/common/basics'
import type { ClipExpression, ClipProps, TimelineClip } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { LAYER_IN_CODE } from '@/common/timeline'

/** What stands for the named clips now; null when nothing changed. */
type Rename = (names: unknown) => string[] | null

const codeOf = ({ params }: ClipExpression) =>
  typeof params?.__customCode === 'string' ? params.__customCode : ''

function renameIn(expression: ClipExpression, rename: Rename): ClipExpression {
  const code = codeOf(expression)
  const now = code.replace(LAYER_IN_CODE, (whole, text: string) => {
    const names = rename(jsonOrNull(text))
    return names?.length ? `layer(${JSON.stringify(names.length > 1 ? names : names[0])})` : whole
  })
  return now === code ? expression : { ...expression, params: { ...expression.params, __customCode: now } }
}

const callsOf = (call: 'comp' | 'effect') => new RegExp(`\\b${call}\\((["'])(.*?)\\1\\)`, 'g')

/** For code that calls a composition or a control by its name, which is another one now. */
export const calledAnew =
  (call: 'comp' | 'effect', old: string | undefined, next: string) => (code: string) =>
    code.replace(callsOf(call), (whole, _, name) =>
      [name, jsonOrNull(`"${name}"`)].includes(old) ? `${call}(${JSON.stringify(next)})` : whole,
    )

/** Lets a property that follows another clip follow what took the place of that one. */
export function renameInCode(clip: TimelineClip, rename: Rename): TimelineClip {
  const old = Object.entries(clip.props?.expressions ?? {})
  const now = old.map(([property, expression]) => [property, renameIn(expression, rename)] as const)
  if (now.every(([, expression], i) => expression === old[i]![1])) return clip
  return { ...clip, props: { ...clip.props, expressions: Object.fromEntries(now) } }
}

/** Whether properties differ in nothing but the clips and compositions that their expressions name. */
export function isSameButNamesInCode(before: ClipProps = {}, after: ClipProps = {}): boolean {
  const bare = (props: ClipProps) =>
    JSON.stringify(props.expressions ?? {}, (_, value) =>
      typeof value === 'string' ? value.replace(LAYER_IN_CODE, '').replace(callsOf('comp'), '') : value,
    )
  return (
    shallowEqual({ ...before, expressions: null }, { ...after, expressions: null }) &&
    bare(before) === bare(after)
  )
}
