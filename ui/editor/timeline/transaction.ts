import { isSameWork } from '@/common/editing'
import type { EditorAction, EditorState } from '@/common/project'
import type { EditorContextValue } from '@/ui/editor/state'

/** All edits of one gesture as one undo step, which can also be taken back while it runs. */
export class EditTransaction {
  private before: EditorState | null = null

  constructor(
    private readonly editor: EditorContextValue,
    private readonly actionType: string,
  ) {}

  begin() {
    if (this.before) return
    this.before = this.editor.getState()
    this.editor.dispatch({ type: 'BEGIN_TRANSACTION', payload: { actionType: this.actionType } })
  }

  end() {
    if (!this.before) return
    this.before = null
    this.editor.dispatch({ type: 'END_TRANSACTION' })
  }

  /** Back to the state at the beginning, without a step. */
  rollBack() {
    if (!this.before) return
    const changed = !isSameWork(this.before, this.editor.getState())
    this.before = null
    // An undo without a change inside the transaction would take back the step before it.
    if (changed) this.editor.undo()
    else this.editor.dispatch({ type: 'END_TRANSACTION' })
  }
}

export function inOneStep(editor: EditorContextValue, actionType: string, actions: readonly EditorAction[]) {
  const transaction = new EditTransaction(editor, actionType)
  transaction.begin()
  for (const action of actions) editor.dispatch(action)
  transaction.end()
}
