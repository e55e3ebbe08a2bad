/*
 * Checks a graph against the table of known node classes and against the files that exist.
 * nodeErrors goes through the nodes, and faultsOf gathers all it finds on one of them as text.
 * Nodes without faults do not appear, so an empty result means that nothing was found.
 */
import { isGrowing, NODE_CLASSES } from './nodes'

interface GraphNode {
  class_type: string
  inputs: Record<string, unknown>
}
export type Graph = Record<string, GraphNode>

/**
 * A link is the id of the source node and the index of its output, as in ['4', 0].
 */
export const isLink = (value: unknown): value is [string, number] =>
  Array.isArray(value) && value.length === 2 && typeof value[0] === 'string' && typeof value[1] === 'number'

/** What can be loaded: model files by folder, and the files that were uploaded. */
interface Shelf {
  models(folder: string): string[]
  hasInput(name: string): boolean
}

/**
 * Each input of these classes is checked as the name of an uploaded file.
 */
const UPLOADED = new Set(['LoadImage', 'LoadAudio', 'LoadVideo'])

function faultsOf(graph: Graph, { class_type, inputs, ...more }: GraphNode, shelf: Shelf): string[] {
  const known = NODE_CLASSES[class_type]
  // Without a known class there is nothing to compare the inputs with, so this is the only fault
  // reported.
  if (!known) return [`Unknown node class: ${class_type}`]
  const faults = Object.keys(more).map((field) => `Unknown field of the node: ${field}`)
  for (const name of known.inputs) if (!(name in inputs)) faults.push(`Required input is missing: ${name}`)
  for (const [name, value] of Object.entries(inputs)) {
    if (!known.inputs.includes(name) && !known.optional.includes(name) && !isGrowing(name, known))
      faults.push(`Unknown input: ${name}`)
    if (typeof value === 'string' && /\{\{|\}\}/.test(value))
      faults.push(`Placeholder text in ${name}: ${value}`)
    if (isLink(value)) {
      const source = graph[value[0]]
      // A missing source or an unknown class counts as having 0 outputs, so even index 0 is too
      // high. With 3 outputs, index 2 passes and 3 is a fault.
      const outputs = source ? (NODE_CLASSES[source.class_type]?.outputs ?? 0) : 0
      if (value[1] >= outputs) faults.push(`${name} is linked to nothing: ${value.join('.')}`)
    } else if (value === null || value === undefined || Number.isNaN(value))
      faults.push(`${name} has no value`)
    const folder = known.files[name]
    if (folder && !shelf.models(folder).includes(String(value)))
      faults.push(`Value not in list: ${name}: '${value}' not in ${folder}`)
    if (UPLOADED.has(class_type) && !shelf.hasInput(String(value))) faults.push(`Invalid file: ${value}`)
  }
  return faults
}

/** The faults of each node that has some, as the server reports them. */
export function nodeErrors(graph: Graph, shelf: Shelf): Record<string, object> {
  const errors: Record<string, object> = {}
  for (const [id, node] of Object.entries(graph)) {
    const faults = faultsOf(graph, node, shelf)
    if (faults.length > 0)
      errors[id] = {
        class_type: node.class_type,
        errors: faults.map((message) => ({ type: 'invalid_prompt', message })),
      }
  }
  return errors
}
