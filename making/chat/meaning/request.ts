import type { MessageOf } from '../messages'
import { parseSlashCommand } from '../modes'
import type { Reading } from '../reading'
import { surely } from './sure'

/** They mean what was said before them. */
const ASIDES = new Set<Reading['want'] | undefined>(['continue', 'stop', 'accept', 'decline', 'answer'])

/** Whether somebody asks for something of its own, or only says that an earlier request goes on. */
export const isRequest = ({ text, attachments = [], reading }: MessageOf<'user'>): boolean =>
  attachments.length > 0 ||
  (text.trim() !== '' && !parseSlashCommand(text) && !ASIDES.has((reading ?? surely(text))?.want))
