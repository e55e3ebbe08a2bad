import type { AgentTool } from '../types'
import { beginningOf, isGiven, refuse } from './input'

const MOST_CHARACTERS = 1000

export const setProjectNotes: AgentTool = {
  name: 'set_project_notes',
  description:
    'Write the project notes (Projekt › Notizen). append true adds the text to them on a new line, append false replaces them.',
  input: { text: { type: 'string' }, append: { type: 'boolean' } },
  required: ['text'],
  changes: true,
  run(project, { text, append }) {
    // Models don't see what the user has written there.
    const old = project.state().projectNotes?.trim()
    if (old && !isGiven(append))
      refuse(
        `there are notes already: "${beginningOf(old, MOST_CHARACTERS)}" — call it again with append true to keep them, or false to replace them`,
      )
    project.apply([
      append
        ? { type: 'APPEND_PROJECT_NOTES', payload: { text } }
        : { type: 'SET_PROJECT_NOTES', payload: text },
    ])
    return { appended: Boolean(append) }
  },
}
