import { useEffect, useMemo, useRef } from 'react'
import { type EditorContextValue, useEditor } from '@/ui/editor/state'

/** Everything that one pointer does between press and release: one step of the history. */
export interface EditGesture {
  readonly key: string
  readonly active: boolean
  end(): void
  /** Takes back what the gesture did. */
  cancel(): void
  onEnd(callback: () => void): void
}

export interface GestureTransaction {
  begin(kind: string): EditGesture
  end(): void
  readonly key: string | undefined
}

let count = 0

function createEditGesture(
  { beginGesture }: Pick<EditorContextValue, 'beginGesture'>,
  kind: string,
): EditGesture {
  const step = beginGesture()
  const key = `${kind}:${++count}`
  const callbacks: (() => void)[] = []
  let active = true
  const finish = (settle: () => void) => () => {
    if (!active) return
    active = false
    settle()
    for (const callback of callbacks) callback()
  }
  return {
    key,
    get active() {
      return active
    },
    end: finish(step.end),
    cancel: finish(step.cancel),
    onEnd: (callback) => void callbacks.push(callback),
  }
}

/** At most one gesture at a time; begin it when a drag has really started, so that a click leaves no step. */
export function useGestureTransaction(): GestureTransaction {
  const editor = useEditor()
  const open = useRef<EditGesture | null>(null)
  const transaction = useMemo<GestureTransaction>(
    () => ({
      begin(kind) {
        open.current?.end()
        const gesture = createEditGesture(editor, kind)
        open.current = gesture
        gesture.onEnd(() => {
          if (open.current === gesture) open.current = null
        })
        return gesture
      },
      end: () => open.current?.end(),
      get key() {
        return open.current?.key
      },
    }),
    [editor],
  )
  useEffect(() => transaction.end, [transaction])
  return transaction
}
