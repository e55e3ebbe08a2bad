import { attempt } from '@/common/basics'

/**
 * Puts a text on the system clipboard, also where the clipboard interface is missing or refuses. Answers whether it is
 * there.
 */
export async function copyToClipboard(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    const area = document.createElement('textarea')
    area.value = text
    area.style.cssText = 'position:fixed;left:-9999px;top:0'
    // Inside of the open dialog, or its focus guard takes the selection away.
    const parent = document.activeElement?.closest('[role="dialog"]') ?? document.body
    parent.append(area)
    area.select()
    const isThere = attempt(() => document.execCommand('copy'), false)
    area.remove()
    return isThere
  }
}
