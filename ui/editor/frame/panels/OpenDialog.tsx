/*
 * Shows the dialog that the session's store names, and loads its component the first time it is
 * asked for. Loaded components stay in a map of the module, so a later opening draws at once.
 */
import { type ComponentType, Suspense, useEffect, useState } from 'react'
import { type DialogProps, editorDialogs } from '@/ui/editor/features'
import { type EditorDialog, useStoreSelector } from '@/ui/editor/state'
import { useSession } from '../session/context'

const components = new Map<EditorDialog, ComponentType<DialogProps>>()

/** Not by `lazy`: what that has loaded is shown a third of a second later. */
function useDialog(name: EditorDialog | null) {
  const [, drawAgain] = useState({})
  useEffect(() => {
    const load = name && editorDialogs()[name]
    if (!load || components.has(name)) return
    load().then(
      (component) => {
        // The map is no React state, so a fresh object is set afterwards to force the drawing that
        // finds the component.
        components.set(name, component)
        drawAgain({})
      },
      (error) =>
        drawAgain(() => {
          // Thrown inside the updater, the error comes up while React renders and reaches an error
          // boundary; thrown in the promise it would only be an unhandled rejection.
          throw error
        }),
    )
  }, [name])
  return name && components.get(name)
}

export function OpenDialog() {
  const { dialog } = useSession()
  const name = useStoreSelector(dialog)
  const Dialog = useDialog(name)
  if (!Dialog) return null
  // Closing clears the store only while it still names this dialog, so a late close leaves another
  // one open that took its place.
  return (
    <Suspense>
      <Dialog onClose={() => dialog.set((open) => (open === name ? null : open))} />
    </Suspense>
  )
}
