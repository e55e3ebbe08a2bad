import { type Context, useContext } from 'react'

/** The value of a context; complains where there is none around. */
export function useNeeded<Value>(context: Context<Value | null>, complaint: string): Value {
  const value = useContext(context)
  if (!value) throw new Error(complaint)
  return value
}
