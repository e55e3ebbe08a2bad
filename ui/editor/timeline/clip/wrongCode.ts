import { useSyncExternalStore } from 'react'
import { clipPropertyLabel, type TimelineClip } from '@/common/project'
import { expressionErrorsFor, onExpressionErrors } from '@/ui/render/expressions'

const LABELS: Readonly<Record<string, string>> = { contentExpression: 'Text', rangeSelector: 'Textanimation' }
const labelOf = (property: string) => LABELS[property] ?? clipPropertyLabel(property)

const mayHaveCode = ({ props }: TimelineClip) =>
  props?.expressions || props?.contentExpression || (props?.textAnimators as unknown[] | undefined)?.length

/** What is wrong with a clip's own code, a line for each property; it shows only when the clip is drawn. */
export const useWrongCode = (clip: TimelineClip): string =>
  useSyncExternalStore(onExpressionErrors, () =>
    mayHaveCode(clip)
      ? [...expressionErrorsFor(clip.id)]
          .map(([property, text]) => `${labelOf(property)}: ${text}`)
          .join('\n')
      : '',
  )
