import { createStore } from '@/common/store'
import type { GraphicDialog } from './params'

/** The dialog that asks for a command's details, whether a menu or a key began it. */
export const graphicDialog = createStore<{ dialog: GraphicDialog; params: object } | null>(null)
