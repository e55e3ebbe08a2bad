import { useEffect, useState } from 'react'
import { drafts } from '../hook'

/** Like useState, for what somebody fills in before it is sent: another tab or chat may be looked at meanwhile. */
export function useDraft<Value>(id: string, first: Value | (() => Value)) {
  const state = useState<Value>(drafts.has(id) ? (drafts.get(id) as Value) : first)
  const [value] = state
  useEffect(() => void drafts.set(id, value), [id, value])
  return state
}
