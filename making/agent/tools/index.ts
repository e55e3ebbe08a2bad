/*
 * Joins the tools into one list and derives from it the lookup by name, the names and the set of
 * tools that change a project. `offeredTools` then picks from the list by the toolsets in use. The
 * sets for drawing and film hold names as plain strings, so a renamed tool has to be renamed there
 * too.
 */
import type { AgentTool, Toolsets } from '../types'
import { manageBin } from './bins'
import { colourTools } from './colour'
import { runCommand } from './commands'
import { coreTools } from './core'
import { effectTools } from './effects'
import { exportWithPreset } from './exportQueue'
import { graphicTools } from './graphics'
import { markerTools } from './markers'
import { setProjectNotes } from './notes'
import { openPanel } from './panels'
import { rangeTools } from './ranges'
import { soundTools } from './sound'
import { insertFromSource } from './source'
import { setSpeed } from './speed'

/** Everything that the assistant can do with an open project: one entry each. */
export const AGENT_TOOLS: readonly AgentTool[] = [
  ...coreTools,
  ...graphicTools,
  insertFromSource,
  ...colourTools,
  ...soundTools,
  ...markerTools,
  ...effectTools,
  setSpeed,
  manageBin,
  ...rangeTools,
  runCommand,
  setProjectNotes,
  openPanel,
  exportWithPreset,
]

/**
 * If two tools had the same name, the later one would win here and the name would be listed once,
 * while `AGENT_TOOLS` would still hold both.
 */
const byName = new Map(AGENT_TOOLS.map((tool) => [tool.name, tool]))

export const AGENT_TOOL_NAMES: readonly string[] = [...byName.keys()]
export const agentTool = (name: string): AgentTool | undefined => byName.get(name)

/**
 * Rests on each tool's own `changes` flag: a tool without it counts as one that only reads.
 */
export const AGENT_MUTATING_TOOLS: ReadonlySet<string> = new Set(
  AGENT_TOOLS.filter(({ changes }) => changes).map(({ name }) => name),
)

const DRAWING_TOOLS: ReadonlySet<string> = new Set([
  'list_graphic',
  'add_shapes',
  'update_shape',
  'animate_shape',
  'delete_shape',
  'animate_text',
  'text_preset',
  'list_state',
  'add_track',
  'add_clip',
  'update_clip_prop',
  'delete_clip',
  'add_text',
  'add_camera',
  'add_image',
])

/** What they add lies on tracks, which a graphic neither shows nor exports. */
const FILM_TOOLS: ReadonlySet<string> = new Set([
  'insert_graphic',
  'insert_from_source',
  'add_clip',
  'add_track',
  'animate_text',
])

/** Models also call tools that they were not offered. */
export const isFilmToolInGraphic = (name: string, { graphics }: Toolsets): boolean =>
  Boolean(graphics) && FILM_TOOLS.has(name)

export function offeredTools(toolsets: Toolsets, extra: readonly AgentTool[]): AgentTool[] {
  const { script, drawing, graphics } = toolsets
  const isOffered = ({ name, onlyInGraphics }: AgentTool) => {
    // Tested first, so a script toolset overrules the others.
    if (script) return name === 'draw'
    // Has to come before the drawing test, because `add_clip`, `add_track` and `animate_text` are
    // in both sets and would otherwise be offered in a graphic.
    if (isFilmToolInGraphic(name, toolsets)) return false
    if (drawing) return DRAWING_TOOLS.has(name)
    return graphics || !onlyInGraphics
  }
  // `extra` is added without passing `isOffered`, so the caller answers for what is in it.
  return [...AGENT_TOOLS.filter(isOffered), ...extra]
}
