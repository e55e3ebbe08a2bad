import type { ClipProps } from '@/common/project'
import { textOf } from '@/common/text'
import type { ActiveClip } from '@/common/timeline'
import { runCustomCode } from '@/ui/render/expressions'
import { secondsIn, type TextAnimator } from '@/ui/render/text'
import type { Scene } from '../scene'
import { expressionContext } from '../style'

const FALLBACK_LENGTH = 5
export const lengthOf = (clip: ActiveClip) => clip.duration || FALLBACK_LENGTH

/** How long the title had run before its clip begins, and how long it is in all: a piece of one that was cut goes on. */
export const runOf = (clip: ActiveClip) => clip.props?.titleRun ?? { headStart: 0, length: lengthOf(clip) }

/**
 * The time that a text's animation has reached. A responsive one plays its way in, waits, and plays its way out in
 * the clip's last seconds, however long the clip is.
 */
export function animationTime(elapsed: number, duration: number, props: ClipProps): number {
  const timing = props.responsiveTime
  if (!timing?.enabled || !duration) return elapsed
  const { introDuration = 0, outroDuration: outro = 0 } = timing
  // Held earlier, a name that has become longer since would stay half written.
  const intro = Math.max(
    introDuration,
    secondsIn(textOf({ props }), (props.textAnimators ?? []) as TextAnimator[]),
  )
  if (elapsed < intro) return elapsed
  return intro + Math.max(0, elapsed - (duration - outro))
}

export function textAt(clip: ActiveClip, scene: Scene, time: number): string {
  const { props = {} } = clip
  const text = textOf(clip, time)
  const code = props.contentExpression
  if (typeof code !== 'string' || !code) return text
  const { headStart, length } = runOf(clip)
  const said = runCustomCode(code, {
    params: {},
    time: time + headStart,
    value: text,
    duration: length,
    context: { ...expressionContext(clip, scene), thisProperty: 'contentExpression' },
  })
  return typeof said === 'string' ? said : text
}
