import { isOffScreen } from '@/common/editing'
import { clipById } from '@/common/editing/effects'
import { INSPECTOR_CATEGORIES } from '@/common/panels'
import { world } from '@/making/world'
import { inspectorOf } from '../prompt/editorUi'
import type { AgentTool } from '../types'
import { listed, refuse } from './input'

export const openPanel: AgentTool = {
  name: 'open_panel',
  get description() {
    const names = world.editor.panels().map(({ key, label }) => `${key} = ${label}`)
    return `Show the user a right-panel tab (${listed(names)}); with inspector_category also that Eigenschaften category. Changes nothing in the project.`
  },
  // The window names its tabs when it starts.
  get input() {
    const words = Object.fromEntries(world.editor.panels().map(({ key, label }) => [label, key]))
    return {
      tab: { type: 'string', enum: Object.values(words), words },
      inspector_category: { type: 'string', enum: INSPECTOR_CATEGORIES.map(({ id }) => id) },
    } as const
  },
  required: ['tab'],
  run(project, { tab, inspector_category: wanted }) {
    const panel = world.editor.panels().find(({ key }) => key === tab)!
    const category = INSPECTOR_CATEGORIES.find(({ id }) => id === wanted)
    if (category && tab !== 'inspector') refuse('inspector_category only applies to tab "inspector"')
    if (isOffScreen(project))
      refuse('open_panel is not available while edits are staged for review — tell the user the path instead')
    if (!world.editor.showPanel(panel.key, category?.id))
      refuse('the editor UI is not reachable from this chat — tell the user the path instead')
    const own = inspectorOf(clipById(project.state(), project.state().selectedClipId)?.type ?? '')
    const note = category && own && !own.includes(category.name) && `the selected clip has only ${own} there`
    return { opened: category ? `${panel.label} › ${category.name}` : panel.label, ...(note && { note }) }
  },
}
