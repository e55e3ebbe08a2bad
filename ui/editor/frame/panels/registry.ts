import type { ComponentType } from 'react'
import type { EditorState } from '@/common/project'
import type { EditorDialog } from '@/ui/editor/state'

/** Where a panel stands in the window's frame. */
export type PanelSlot = 'media' | 'source' | 'program' | 'upper' | 'dock' | 'timeline' | 'side'

export interface EditorPanel<Props extends object = object> {
  /** For the side slot: a key of `SIDE_PANELS`. */
  key: string
  slot: PanelSlot
  load(): Promise<ComponentType<Props>>
  /** A hook that reads the panel's props from the open project. */
  useProps?(): Props
  /** Without it the panel always shows. */
  isShown?(state: EditorState): boolean
}

/** Ties a panel's props to what its loader gives; the list then holds panels of all kinds. */
export const panel = <Props extends object>(definition: EditorPanel<Props>) =>
  definition as unknown as EditorPanel

export interface DialogProps {
  onClose(): void
}

/** Menus offer a dialog only when it has an entry here. */
export type DialogTable = Partial<Record<EditorDialog, () => Promise<ComponentType<DialogProps>>>>
