/*
 * Frames a form around one command: at each render it asks whether the command can run with the
 * current parameters, shows the reason if not, and on confirming runs it and closes.
 */
import type { ReactNode } from 'react'
import { DialogActions, ErrorBanner, Modal } from '@/ui/shell/kit'
import type { CanRunGraphicCommand, RunGraphicCommand } from '../../editing'

export interface CommandRunner {
  run: RunGraphicCommand
  can: CanRunGraphicCommand
  onClose: () => void
}

interface CommandDialogProps extends CommandRunner {
  title: string
  subtitle: string
  commandId: string
  /** Built from the form; the command tells what is wrong with them. */
  params: object
  children: ReactNode
}

export function CommandDialog(props: CommandDialogProps) {
  const { title, subtitle, commandId, params, run, can, onClose, children } = props
  const verdict = can(commandId, params)
  // Does not check the verdict itself: the form's submit does so before calling it, and the button
  // is disabled instead.
  const confirm = () => {
    run(commandId, params)
    onClose()
  }
  return (
    <Modal title={title} width={340} onClose={onClose}>
      <form
        className="flex flex-col gap-3"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          if (verdict === true) confirm()
        }}
      >
        <p className="text-muted text-xs">{subtitle}</p>
        {children}
        {verdict !== true && <ErrorBanner error={verdict} />}
        <DialogActions confirmDisabled={verdict !== true} onCancel={onClose} onConfirm={confirm} />
      </form>
    </Modal>
  )
}
