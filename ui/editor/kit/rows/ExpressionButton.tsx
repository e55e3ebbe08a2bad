import { useSyncExternalStore } from 'react'
import type { ClipExpression } from '@/common/project'
import { expressionErrorOf, onExpressionErrors } from '@/ui/render/expressions'
import { cx, Icon, PlainButton } from '@/ui/shell/kit'

interface ExpressionButtonProps {
  expression: ClipExpression | null
  onClick: () => void
  /** Names the property where a row has several. */
  label?: string
  clipId?: string
  propName?: string
}

const describe = (expression: ClipExpression | null) =>
  expression ? `Expression: ${expression.params?.__customCode ?? expression.type}` : 'Add expression'

/** What goes wrong with a property's expression while the film is drawn. */
export const useExpressionError = (clipId = '', property = '') =>
  useSyncExternalStore(onExpressionErrors, () => expressionErrorOf(clipId, property))

/** Opens the formula of a property, and says when it fails. */
export function ExpressionButton({ expression, onClick, label, clipId, propName }: ExpressionButtonProps) {
  const found = useExpressionError(clipId, propName)
  const error = expression && found
  return (
    <PlainButton
      title={error ? `Die Expression schlägt fehl: ${error}` : describe(expression)}
      aria-label={label ? `Expression: ${label}` : undefined}
      onClick={onClick}
      className={cx(
        'flex items-center gap-0.5 rounded px-1 text-[11px] italic',
        error
          ? 'bg-error-container/40 text-error'
          : expression
            ? 'bg-warning/20 text-warning'
            : 'text-muted hover:text-text',
      )}
    >
      {error && <Icon name="warning" size={12} />}
      fx
    </PlainButton>
  )
}
