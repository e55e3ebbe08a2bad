// What people say in a chat in which much waits at once, and what has to come of it. For tests.

const film = (about: string) => ({ want: 'film', about })
const later = (about: string) => ({ ...film(about), when: 'later' })

/** What a language model reads in words that aren't plain. */
export const READS: Record<string, object> = {
  'Ein Film über Wale': film('Wale'),
  'Ein Film über Haie': film('Haie'),
  'danach ein Film über Haie': later('Haie'),
  'Plane: Clip weg': { want: 'edit' },
  'Plane: ohne Clip': { want: 'edit' },
  'Langsam: Titel gelb': { want: 'edit' },
  'Musik leiser': { want: 'edit' },
  'am Ende soll Danke stehen': { want: 'edit' },
  'ach doch, mach ihn': { want: 'accept' },
  'ne, haie doch nicht': { want: 'stop', film: 'danach ein Film über Haie' },
  'haun wir raus': { want: 'accept' },
  'ja genau so übernehmen': { want: 'accept' },
  'nee so nicht': { want: 'decline' },
  'viel zu teuer': { want: 'decline' },
  'nimm den bernd': { want: 'answer', choice: 'Bernd' },
  'stopp, lieber einen Film über Haie': { want: 'film', about: 'Haie', when: 'instead' },
  'mach weida': { want: 'continue' },
  'nee lass ma': { want: 'decline' },
  'na gut': { want: 'accept' },
  // No answer that could be read.
  'was heißt einmalig': [],
}
export const SAYS: Record<string, string> = {
  'was kostet das genau?': '12,40 $, einmalig.',
  'soll da musik rein?': 'Soll ich dir Musik dazu suchen?',
}

export const AT_PRICE = `
> Ein Film über Wale
Wale: $12.40?`
const PAID = `${AT_PRICE}
> ja
Wale: bezahlt`
const STOPPED = `${PAID}
> Stopp
Wale: gestoppt`
const PLANNED = `${AT_PRICE}
> Plane: Clip weg
Plan`
const HAIE = 'wartet: danach ein Film über Haie'
export const HAIE_WAIT = `${PAID}
> danach ein Film über Haie
${HAIE}`
const TWO_WAIT = `${HAIE_WAIT}
> am Ende soll Danke stehen
${HAIE}
wartet: am Ende soll Danke stehen`
const HAIE_HELD = 'wartet angehalten: danach ein Film über Haie'
const TWO_HELD = `${HAIE_HELD}
wartet angehalten: am Ende soll Danke stehen`

/** "> " is what somebody writes, "* " what happens else, and below it all that comes of it. */
export const CONVERSATIONS: Record<string, string> = {
  'a yes right under a price pays': PAID,
  'a yes under a plan is for the plan, and not for the price above it': `${PLANNED}
> ja
Plan applied`,
  'a no under a plan is for the plan, too, and the price can still be accepted': `${PLANNED}
> nein
Plan discarded
> ja
Rückfrage
> ja
Wale: bezahlt`,
  'a plan is answered in other words': `${PLANNED}
> ja genau so übernehmen
Plan applied`,
  'a plan is refused in other words': `${PLANNED}
> nee so nicht
Plan discarded`,
  'a plan without any price is answered': `
> Plane: Clip weg
Plan
> passt
Plan applied`,
  'the second of two plans is meant': `${PLANNED}
> Plane: ohne Clip
Plan
> verwerfen
Plan discarded
> übernehmen
Rückfrage`,
  'an answer about a price makes the next yes ask once': `${AT_PRICE}
> was kostet das genau?
KI: 12,40 $, einmalig.
> ok
Rückfrage
> ok
Wale: bezahlt`,
  'a question of the assistant gets the yes, and no money is spent': `${AT_PRICE}
> soll da musik rein?
KI: Soll ich dir Musik dazu suchen?
> ja
KI: ja`,
  'what a model takes for a yes only makes the chat ask': `${AT_PRICE}
> haun wir raus
Rückfrage
> jo
Wale: bezahlt`,
  '“weiter” under a price asks for it, and does not pay': `${AT_PRICE}
> weiter
Rückfrage
> nein
Wale: abgelehnt`,
  'a film that was refused can be had after all, at its price': `${AT_PRICE}
> nein
Wale: abgelehnt
> ach doch, mach ihn
Wale: $12.40?
> gerne
Wale: bezahlt`,
  'a film that was refused twice is still there': `${AT_PRICE}
> viel zu teuer
Wale: abgelehnt
> weiter
Wale: $12.40?
> nein danke
Wale: abgelehnt
> weiter
Wale: $12.40?`,
  '“weiter” goes on with a stopped film, which is not paid twice': `${STOPPED}
> weiter
Wale: geht weiter
* Wale ist fertig
Wale: fertig`,
  '“weiter” means the stopped film, also after another one was refused': `${STOPPED}
> Ein Film über Haie
Haie: $12.40?
> nein
Haie: abgelehnt
> weiter
Wale: geht weiter`,
  'a refused film comes once the stopped one is made': `${STOPPED}
> Ein Film über Haie
Haie: $12.40?
> nein
Haie: abgelehnt
> mach weiter
Wale: geht weiter
* Wale ist fertig
Wale: fertig
> weiter
Haie: $12.40?`,
  'after “Stopp” what waits is kept, and comes behind the film that goes on': `${TWO_WAIT}
> Stopp
Wale: gestoppt
${TWO_HELD}
> weiter
Wale: geht weiter
${HAIE}
wartet: am Ende soll Danke stehen
* Wale ist fertig
Wale: fertig
Haie: $12.40?
wartet: am Ende soll Danke stehen`,
  'after the button nothing begins by itself, either': `${HAIE_WAIT}
* Stopp-Taste
Wale: gestoppt
${HAIE_HELD}`,
  '“Stopp” at a price lets nothing else ask for money': `${AT_PRICE}
> danach ein Film über Haie
${HAIE}
> Stopp
Wale: abgelehnt
${HAIE_HELD}`,
  'a question after “Stopp” is answered, and nothing else begins': `${HAIE_WAIT}
> stop!
Wale: gestoppt
${HAIE_HELD}
> was kostet das genau?
KI: 12,40 $, einmalig.
${HAIE_HELD}
> weiter
Wale: geht weiter
${HAIE}`,
  'after “Stopp” at a price the next film still gets its turn': `${AT_PRICE}
> danach ein Film über Haie
${HAIE}
> Stopp
Wale: abgelehnt
${HAIE_HELD}
> weiter
Wale: $12.40?
${HAIE}
> nein
Wale: abgelehnt
Haie: $12.40?`,
  '“ach doch” means the film that was refused, and not the one that was stopped before it': `${STOPPED}
> Ein Film über Haie
Haie: $12.40?
> nein
Haie: abgelehnt
> ach doch, mach ihn
Haie: $12.40?`,
  'pictures are released by the word on their button': `
* ein Film zeigt seine Bilder
Bilder?
> Freigeben
Bilder freigegeben`,
  'pictures with marks are not released by a short word, nor by a no': `
* ein Film zeigt seine Bilder
Bilder?
> nein
* ein Bild wird markiert
> ja`,
  'after “Stopp” to an edit no other edit begins by itself': `
> Langsam: Titel gelb
KI: Langsam: Titel gelb
> Musik leiser
wartet: Musik leiser
> hör auf
wartet angehalten: Musik leiser`,
  'who wants another film instead gets it': `${PAID}
> stopp, lieber einen Film über Haie
Wale: gestoppt
Haie: $12.40?`,
  'a film that waits is taken back, and the one in the making goes on': `${TWO_WAIT}
> ne, haie doch nicht
wartet: am Ende soll Danke stehen
* Wale ist fertig
Wale: fertig
KI: am Ende soll Danke stehen`,
  'a film that waits is taken back after “Stopp”': `${HAIE_WAIT}
> Stopp
Wale: gestoppt
${HAIE_HELD}
> ne, haie doch nicht`,
  'a wish for a film waits for that, also behind a refused price': `${PAID}
> am Ende soll Danke stehen
wartet: am Ende soll Danke stehen
* Stopp-Taste
Wale: gestoppt
wartet angehalten: am Ende soll Danke stehen
> Ein Film über Haie
Haie: $12.40?
wartet: am Ende soll Danke stehen
> nein
Haie: abgelehnt
wartet: am Ende soll Danke stehen`,
  'a question back is answered while a film asks something': `${PAID}
* fragt nach der Stimme
> was kostet das genau?
KI: 12,40 $, einmalig.
> nimm den bernd
Stimme: Bernd`,
  'an edit waits while a film asks something': `${PAID}
* fragt nach der Stimme
> Musik leiser
wartet: Musik leiser
> Anna
Stimme: Anna
wartet: Musik leiser`,
  'what nobody could read beside a price is answered by the assistant': `${AT_PRICE}
> was heißt einmalig
KI: was heißt einmalig`,
  'two films follow each other, each at its price': `${HAIE_WAIT}
* Wale ist fertig
Wale: fertig
Haie: $12.40?
> leg los
Haie: bezahlt
* Haie ist fertig
Haie: fertig`,
  'the price that was shown last is meant, and not the plan above it': `
> Plane: Clip weg
Plan
> Ein Film über Wale
Wale: $12.40?
> ja
Wale: bezahlt`,
  '“weiter” in dialect means the stopped film, too, and not the one that was refused': `${STOPPED}
> Ein Film über Haie
Haie: $12.40?
> nee lass ma
Haie: abgelehnt
> mach weida
Wale: geht weiter`,
  'what is wanted beside a price in an empty project waits for that film': `
* das Projekt wird leer
${AT_PRICE}
> am Ende soll Danke stehen
wartet: am Ende soll Danke stehen
> nee lass ma
Wale: abgelehnt
wartet: am Ende soll Danke stehen`,
  'a refused film is wanted after all': `${AT_PRICE}
> nein
Wale: abgelehnt
> na gut
Wale: $12.40?`,
  '“Stopp” under a plan discards it': `
> Plane: Clip weg
Plan
> stopp
Plan discarded`,
  'a yes after an answer is still for the plan, and makes no second one': `
> Plane: Clip weg
Plan
> was kostet das genau?
KI: 12,40 $, einmalig.
> ja
Plan applied`,
  'a yes after another step no longer means the plan before it': `
> Plane: Clip weg
Plan
* KI schreibt einen Titel
Schritt
> ja
KI: ja`,
}
