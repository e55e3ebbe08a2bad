import type { AgentTool } from '../types'
import { isText, refuse } from './input'

export const setProjectNotes: AgentTool = {
  name: 'set_project_notes',
  description:
    'Write the project notes (Projekt › Notizen). Replaces them, or with append adds the text on a new line.',
  input: { text: { type: 'string' }, append: { type: 'boolean' } },
  required: ['text'],
  changes: true,
  run(project, { text, append }) {
    if (!isText(text)) refuse('text must be a string')
    project.apply([
      append
        ? { type: 'APPEND_PROJECT_NOTES', payload: { text } }
        : { type: 'SET_PROJECT_NOTES', payload: text },
    ])
    return { appended: Boolean(append) }
  },
}
