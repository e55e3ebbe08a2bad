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
    const present = project.state().projectNotes || ''
    const appended = Boolean(append && present)
    const notes = appended ? `${present.trimEnd()}\n${text}` : text
    project.apply([{ type: 'SET_PROJECT_NOTES', payload: notes }])
    return { length: notes.length, appended }
  },
}
