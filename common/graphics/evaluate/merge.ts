import type { BezierPath } from '../model/types'
import { entryPaths, type PathEntry } from './pathStore'

export type MergeMode = 'add' | 'subtract' | 'intersect' | 'exclude'

export const MERGE_MODES: readonly MergeMode[] = ['add', 'subtract', 'intersect', 'exclude']

/** Paths that are filled as one; a part is an index into the list of paths or a tree of its own. */
export interface MergeTree {
  mode: MergeMode
  parts: readonly (number | MergeTree)[]
}

interface MergeNode {
  mode: MergeMode
  parts: readonly PathNode[]
}

export type PathNode = PathEntry | MergeNode

export const isMergeNode = (node: PathNode): node is MergeNode => 'parts' in node

export const flatEntries = (nodes: readonly PathNode[]): PathEntry[] =>
  nodes.flatMap((node) => (isMergeNode(node) ? flatEntries(node.parts) : node))

export const mapEntries = (nodes: readonly PathNode[], change: (entry: PathEntry) => PathEntry): PathNode[] =>
  nodes.map((node) => (isMergeNode(node) ? { ...node, parts: mapEntries(node.parts, change) } : change(node)))

export interface ResolvedPaths {
  paths: BezierPath[]
  merge?: MergeTree
}

/** The paths that a paint draws, in its own space, and how they are merged. */
export function resolvePaths(nodes: readonly PathNode[]): ResolvedPaths {
  const paths: BezierPath[] = []
  const indexesOf = (entry: PathEntry) => entryPaths(entry).map((path) => paths.push(path) - 1)
  /** In a list, since a merge whose paths are gone is none. */
  const treeOf = ({ mode, parts }: MergeNode): MergeTree[] => {
    const kept = parts.flatMap((part): readonly (number | MergeTree)[] => {
      if (isMergeNode(part)) return treeOf(part)
      const indexes = indexesOf(part)
      return indexes.length > 1 ? [{ mode: 'add', parts: indexes }] : indexes
    })
    return kept.length > 0 ? [{ mode, parts: kept }] : []
  }
  if (!nodes.some(isMergeNode)) {
    for (const node of nodes) indexesOf(node as PathEntry)
    return { paths }
  }
  const parts = nodes.flatMap<number | MergeTree>((node) =>
    isMergeNode(node) ? treeOf(node) : indexesOf(node),
  )
  const [only] = parts
  const merge: MergeTree = parts.length === 1 && typeof only === 'object' ? only : { mode: 'add', parts }
  return parts.length > 0 ? { paths, merge } : { paths }
}
