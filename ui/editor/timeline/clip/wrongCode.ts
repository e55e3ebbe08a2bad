import { useSyncExternalStore } from 'react'
import { clipPropertyLabel, type TimelineClip } from '@/common/project'
import { expressionErrorsFor, onExpressionErrors } from '@/ui/render/expressions'

const labelOf = (property: string) =>
  property === 'contentExpression' ? 'Text' : clipPropertyLabel(property)

/** What is wrong with a clip's own code, a line for each property; it shows only when the clip is drawn. */
export const useWrongCode = ({ id, props }: TimelineClip): string =>
  useSyncExternalStore(onExpressionErrors, () =>
    props?.expressions || props?.contentExpression
      ? [...expressionErrorsFor(id)].map(([property, text]) => `${labelOf(property)}: ${text}`).join('\n')
      : '',
  )
