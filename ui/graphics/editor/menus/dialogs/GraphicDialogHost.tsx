/*
 * Renders the dialog that is open, if any, and wraps its run so that precomposing is announced
 * through expectAdded first. Other commands pass through the wrapper unchanged.
 */
import type { ComponentType } from 'react'
import type { GraphicDocument } from '@/common/graphics'
import type { ExpectNewLayer, RunGraphicCommand } from '../../editing'
import type { GraphicDialog } from '../params'
import type { CommandRunner } from './CommandDialog'
import { type CommandFormProps, PrecomposeDialog, SequenceLayersDialog, StretchDialog } from './forms'

const DIALOGS: Readonly<Record<GraphicDialog, ComponentType<CommandFormProps>>> = {
  stretch: StretchDialog,
  sequence: SequenceLayersDialog,
  precompose: PrecomposeDialog,
}

interface GraphicDialogHostProps extends CommandRunner {
  open: { dialog: GraphicDialog; params: object } | null
  doc: GraphicDocument | null
  expectAdded: ExpectNewLayer
}

export function GraphicDialogHost({ open, run, expectAdded, ...props }: GraphicDialogHostProps) {
  const Dialog = open && DIALOGS[open.dialog]
  if (!Dialog) return null
  const runAndSelect: RunGraphicCommand = (id, params, options) => {
    // This has to come before the run, since the layer to be expected is made by it.
    if (id === 'layer.precompose') expectAdded({ selectedKeyIds: [] })
    run(id, params, options)
  }
  // The original run was taken out of props above, so the dialog gets only the wrapped one.
  return <Dialog {...props} start={open.params} run={runAndSelect} />
}
