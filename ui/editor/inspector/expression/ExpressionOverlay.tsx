import { lazy, Suspense } from 'react'
import type { ClipExpression } from '@/common/project'
import { useDispatch } from '@/ui/editor/state'
import { Modal } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'

const ExpressionEditor = lazy(async () => ({
  default: (await import('./ExpressionEditor')).ExpressionEditor,
}))

interface ExpressionOverlayProps {
  property: string
  expression: ClipExpression | null
  onClose: () => void
}

/** Writes the formula of one of the clip's properties. */
export function ExpressionOverlay({ property, expression, onClose }: ExpressionOverlayProps) {
  const { clip } = useClip()
  const dispatch = useDispatch()
  const apply = (next: ClipExpression | null) => {
    dispatch({
      type: 'SET_EXPRESSION',
      payload: { clipId: clip.id, propertyName: property, expression: next },
    })
    onClose()
  }
  return (
    <Suspense fallback={<Modal onClose={onClose}>Lädt…</Modal>}>
      <ExpressionEditor
        propertyName={property}
        currentExpression={expression}
        clipDuration={clip.duration || 5}
        onApply={apply}
        onClose={onClose}
      />
    </Suspense>
  )
}
