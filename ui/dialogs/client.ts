import { DIALOG_PATH, type DialogContent, type FolderListing } from '@/common/dialogs'

/** All that it takes to answer; a page below the dialog doesn’t know it. */
const id = location.hash.slice(1) || window.name

async function ask<T>(operation: string, argument?: unknown): Promise<T> {
  const response = await fetch(`${DIALOG_PATH}/${id}/${operation}`, {
    method: argument === undefined ? 'GET' : 'POST',
    body: argument === undefined ? undefined : JSON.stringify(argument),
  })
  if (!response.ok) throw new Error(`${operation}: ${response.status}`)
  return response.json()
}

export const getContent = () => ask<DialogContent>('content')
/** The application itself doesn't answer. */
const orError = (error: unknown) => {
  console.warn('[dialog]', error)
  return { error: 'Zerquill antwortet nicht. Schließe das Fenster und versuche es noch einmal.' }
}

export const listFolder = (path: string, showHidden: boolean) =>
  ask<FolderListing>('list', { path, showHidden }).catch(orError)
export const createFolder = (parent: string, name: string) =>
  ask<{ path: string } | { error: string }>('createFolder', { parent, name }).catch(orError)

/** Ends the dialog; null stands for "cancelled". */
export const answer = (value: string | string[] | number | null) => void ask('answer', value)
