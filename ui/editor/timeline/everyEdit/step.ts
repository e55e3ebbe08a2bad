import type { EditorState } from '@/common/project'
import type { Edit } from './commands'
import type { Frame } from './film'

/** An edit with the film before and after it. */
export interface Step {
  edit: Edit
  before: EditorState
  after: EditorState
  was: Frame[]
  is: Frame[]
  /** Clips that the edit was meant for, with their own sounds. */
  chosen: ReadonlySet<string>
}
