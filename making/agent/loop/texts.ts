export const EMPTY_FALLBACK_TEXT =
  'Ich habe nicht ganz verstanden, was du meinst. Was soll ich tun? Sag es mir bitte in einem Satz — zum Beispiel „mach ein neues Video über …“ oder „schneide den Anfang kürzer“.'

export const EMPTY_AFTER_TOOLS_TEXT = 'Erledigt. Sag mir, wenn du noch etwas ändern möchtest.'

export const EMPTY_BEFORE_REVIEW_TEXT =
  'Die Änderungen sind vorbereitet. Übernimm sie, wenn sie so passen, oder sag mir, was anders werden soll.'

export const NOTHING_DONE_TEXT =
  'Das ist mir nicht gelungen, und es wurde nichts geändert. Sag mir bitte mit anderen Worten, was passieren soll.'

export const IN_CIRCLES_TEXT =
  'Ich komme hier allein nicht weiter. Sag mir bitte genauer, was noch fehlt, am besten einen Schritt nach dem anderen.'

export const NUDGE_OUT_OF_SPACE =
  'Your last answer ran out of space before it said or did anything. Answer again, briefly: call the ONE tool this request needs now, or answer in one or two sentences. No long text.'

export const NUDGE_NO_TOOL_FOR_REQUEST =
  'You have not called any tool for THIS request. Results of earlier requests in this conversation do not count — nothing has been done for this one yet. If the request asks for an action (an edit, a re-cut, a new project), call the right tool now. Never say an action happened that no tool call of this request performed. If it only asks a question, answer it.'

export const NUDGE_EMPTY_ANSWER =
  'Your last answer was empty — the user saw nothing. Answer the user now, in German: call the tool their request needs, or answer in one or two sentences. If you do not know what they mean, ask them ONE short question in plain words.'

export const NUDGE_PROMISED_STEP =
  'Your last answer said what comes next, but you called no tool, so nothing was done. Call the tool for that step now. Answer without a tool call only when every part of the request is done.'

export const NUDGE_CANVAS_CHECK =
  'Before this graphic is finished, compare what is on the canvas (below) with the request, part by part: every shape and text it names, each value (x, y, w, h, colour, font, size, rotation, trim) and every move with its times. Call the tools for anything missing or different now. If everything matches, answer with one short sentence saying so.'

export const notInGraphics = (tool: string) =>
  `${tool} works on the tracks of a film, and this project is a graphic made of layers: use add_text, add_shapes, add_image or update_shape instead`

export const notNamed = (place: string) =>
  `The user has not named ${place}, and nothing was loaded: words of the project may be somebody else's. Ask the user with this address whether it is to be loaded, and wait for the answer`

export const HANDED_OVER =
  'Not run: this request is being carried out in a new project already. Call no more tools; tell the user in German.'

export const repeatedDone = (count: number) =>
  `You have now sent this exact call ${count} times; it was done each time (it is not failing). Do not send it again. Check the task: do the NEXT part that is not done yet (other shapes, the text, its animation), or answer with one short sentence when everything is done.`

export const repeatedWarnings = (count: number) =>
  `You have now sent this exact call ${count} times. Each time it ran, but the parts named in \`warnings\` were refused the same way. Sending it again will not change that: fix those parts (read the warnings) or leave them out, then go on with the next part of the task.`

export const repeatedRefused = (count: number) =>
  `You have now sent this exact call ${count} times and it was refused each time with the same error. Sending it again will not work: read the error and change the call (the missing or wrong field), or use another tool.`
