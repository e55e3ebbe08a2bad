import { type ComponentType, lazy, Suspense } from 'react'
import { type DialogProps, editorDialogs } from '@/ui/editor/features'
import { type EditorDialog, useStoreSelector } from '@/ui/editor/state'
import { useSession } from '../session/context'

const components = new Map<EditorDialog, ComponentType<DialogProps>>()

function componentOf(name: EditorDialog) {
  const load = editorDialogs()[name]
  if (load && !components.has(name))
    components.set(
      name,
      lazy(async () => ({ default: await load() })),
    )
  return components.get(name)
}

/** The window's dialog that a menu or a command has opened. */
export function OpenDialog() {
  const { dialog } = useSession()
  const name = useStoreSelector(dialog, (current) => current)
  const Dialog = name && componentOf(name)
  if (!Dialog) return null
  return (
    <Suspense>
      <Dialog onClose={() => dialog.set(null)} />
    </Suspense>
  )
}
