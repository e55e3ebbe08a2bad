import type { Gesture } from '@/common/editing'
import type { EditorContextValue } from '@/ui/editor/state'

/** A gesture that begins with its first edit: a press that moves nothing leaves the history alone. */
export class EditTransaction {
  private gesture: Gesture | null = null

  constructor(private readonly editor: Pick<EditorContextValue, 'beginGesture'>) {}

  begin() {
    this.gesture ??= this.editor.beginGesture()
  }

  end() {
    this.gesture?.end()
    this.gesture = null
  }

  restart() {
    this.gesture?.restart()
  }

  /** Back to the state at the beginning, without a step. */
  rollBack() {
    this.gesture?.cancel()
    this.gesture = null
  }
}
