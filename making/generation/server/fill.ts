/*
 * Turns a workflow template into a graph with real values, and makes a usable seed. Filling first
 * collects the placeholder names and refuses if one wasn't given, then copies the template node by
 * node, so that it can be used again. The output node has to be looked up before its marker is
 * stripped, as nothing tells it apart afterwards.
 */
import type { InputValue, WorkflowGraph } from '../graphs/graph'

const PLACEHOLDER = /\{\{([A-Z0-9_]+)\}\}/g
/**
 * Has no g flag, since exec on a global pattern would remember its position from one call to the
 * next.
 */
const WHOLE = /^\{\{([A-Z0-9_]+)\}\}$/

export type FillValues = Readonly<Record<string, unknown>>

export function workflowPlaceholders(graph: WorkflowGraph): string[] {
  const names = JSON.stringify(graph).matchAll(PLACEHOLDER)
  return [...new Set(Array.from(names, ([, name]) => name!))].sort()
}

/** A new graph with the values in their places; a number stays a number where it stands alone. */
export function fillWorkflow(template: WorkflowGraph, values: FillValues): WorkflowGraph {
  if (typeof template !== 'object' || template === null || Array.isArray(template))
    throw new Error('comfyWorkflow: template must be an object.')
  const missing = workflowPlaceholders(template).filter((name) => !Object.hasOwn(values, name))
  if (missing.length > 0)
    throw new Error(
      `comfyWorkflow: no value for ${missing.join(', ')}. ComfyUI would have rendered the placeholder text itself.`,
    )
  const filled = (value: unknown): unknown => {
    if (typeof value === 'string') {
      const whole = WHOLE.exec(value)?.[1]
      // The replacement is a function, so a dollar sign in a prompt isn't read as a pattern.
      // Values that were put in aren't searched for placeholders again.
      return whole ? values[whole] : value.replace(PLACEHOLDER, (_, name: string) => String(values[name]))
    }
    if (Array.isArray(value)) return value.map(filled)
    if (typeof value !== 'object' || value === null) return value
    return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, filled(member)]))
  }
  return filled(template) as WorkflowGraph
}

export const findOutputNode = (graph: WorkflowGraph): string | undefined =>
  Object.entries(graph).find(([, node]) => node._zqOutput)?.[0]

/** The graph as the server knows it. */
export const stripOutputMarker = (
  graph: WorkflowGraph,
): Record<string, { class_type: string; inputs: Record<string, InputValue> }> =>
  Object.fromEntries(Object.entries(graph).map(([id, { _zqOutput, ...node }]) => [id, node]))

/**
 * What is missing, negative or no finite number draws a random seed; null needs its own test
 * because Number(null) is 0. Others are rounded down and wrapped: 2 ** 32 + 5 becomes 5.
 */
export function normaliseSeed(seed: unknown): number {
  const given = seed === null || seed === undefined || seed === '' ? Number.NaN : Number(seed)
  if (!Number.isFinite(given) || given < 0) return Math.floor(Math.random() * (2 ** 32 - 1))
  return Math.floor(given) % 2 ** 32
}
