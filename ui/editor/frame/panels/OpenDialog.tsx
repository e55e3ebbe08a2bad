import { type ComponentType, lazy, Suspense } from 'react'
import { type EditorDialog, useStoreSelector } from '@/ui/editor/state'
import { useSession } from '../session/context'
import { DIALOGS } from './panels'
import type { DialogProps } from './registry'

const components = new Map<EditorDialog, ComponentType<DialogProps>>(
  Object.entries(DIALOGS).map(([name, load]) => [
    name as EditorDialog,
    lazy(async () => ({ default: await load() })),
  ]),
)

/** The window's dialog that a menu or a command has opened. */
export function OpenDialog() {
  const { dialog } = useSession()
  const name = useStoreSelector(dialog, (current) => current)
  const Dialog = name && components.get(name)
  if (!Dialog) return null
  return (
    <Suspense>
      <Dialog onClose={() => dialog.set(null)} />
    </Suspense>
  )
}
