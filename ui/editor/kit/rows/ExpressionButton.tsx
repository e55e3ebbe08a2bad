import type { ClipExpression } from '@/common/project'
import { cx } from '@/ui/shell/kit'

interface ExpressionButtonProps {
  expression: ClipExpression | null
  onClick: () => void
  /** Names the property where a row has several. */
  label?: string
}

const describe = (expression: ClipExpression | null) =>
  expression ? `Expression: ${expression.params?.__customCode ?? expression.type}` : 'Add expression'

/** Opens the formula of a property. */
export const ExpressionButton = ({ expression, onClick, label }: ExpressionButtonProps) => (
  <button
    type="button"
    title={describe(expression)}
    aria-label={label ? `Expression: ${label}` : undefined}
    onClick={onClick}
    className={cx(
      'rounded px-1 text-[11px] italic',
      expression ? 'bg-warning/20 text-warning' : 'text-muted hover:text-text',
    )}
  >
    fx
  </button>
)
