/*
 * Opens the expression editor for one property of the clip that the surrounding context provides.
 * The editor's code is loaded only when it is first rendered, and a modal with a loading text
 * stands in until then. The expression that comes back is dispatched for this clip and property,
 * and the overlay then asks its owner to close it.
 */
import { lazy, Suspense, useState } from 'react'
import { keyframeValueAt } from '@/common/keyframes'
import { type ClipExpression, clipPropertyLabel } from '@/common/project'
import type { EditorContextValue } from '@/ui/editor/state'
import type { ExpressionContext } from '@/ui/render/expressions'
import { Modal } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'

const ExpressionEditor = lazy(async () => ({
  default: (await import('./ExpressionEditor')).ExpressionEditor,
}))

interface ExpressionOverlayProps {
  editor: EditorContextValue
  property: string
  expression: ClipExpression | null
  onClose: () => void
}

export function ExpressionOverlay({ editor, property, expression, onClose }: ExpressionOverlayProps) {
  const { clip } = useClip()
  // The initializer runs once per mount, so the context is a snapshot: tracks, markers or clip
  // values that change while the overlay is open do not reach it.
  const [context] = useState<ExpressionContext>(() => {
    const { tracks, canvasWidth: width, canvasHeight: height, markers } = editor.getState()
    // Nameless, so that what is only typed is no failure of the film.
    return {
      thisProperty: property,
      thisLayer: { ...clip, id: undefined },
      comp: { layers: tracks.flatMap(({ clips }) => clips), width, height, markers },
      valueAtTime: (name, time) =>
        Number(keyframeValueAt(clip.keyframes, name, time, clip.props?.[name] ?? 0)),
    }
  })
  // Null is a valid result and is dispatched like an expression; the editor's clear button sends
  // it.
  const apply = (next: ClipExpression | null) => {
    const payload = { clipId: clip.id, propertyName: property, expression: next }
    editor.dispatch({ type: 'SET_EXPRESSION', payload })
    onClose()
  }
  return (
    <Suspense fallback={<Modal onClose={onClose}>Lädt…</Modal>}>
      <ExpressionEditor
        propertyName={clipPropertyLabel(property)}
        currentExpression={expression}
        clipDuration={clip.duration || 5}
        context={context}
        onApply={apply}
        onClose={onClose}
      />
    </Suspense>
  )
}
