/** "in the: im" gives "im" its English words; a plus stands before adjectives, which get all their endings. */
const WORDS = `
the: der die das dem den; a: ein eine einer einem einen; of the: des; in the: im; to the: zum zur ans
at the: am beim; from the: vom; into the: ins; in: in; on: auf; with: mit; without: ohne; under: unter
over: über; behind: hinter; in front of: vor; next to: neben; between: zwischen; through: durch
from: von aus; for: für; around: um; against: gegen; near: nahe; and: und; or: oder; but: aber; as: als
like: wie; while: während; because: weil; is: ist; are: sind; was: war; were: waren; has: hat
have: haben; becomes: wird; become: werden; can: kann; not: nicht; no: kein keine keinen; very: sehr
also: auch; only: nur; still: noch; here: hier; there: dort; everywhere: überall; together: zusammen
above: oben; below: unten; left: links; right: rechts; his: sein seine seinen seinem
her: ihr ihre ihren ihrem; this: dieser diese dieses diesem diesen; all: alle allen; many: viele vielen
some: einige einigen; more: mehr; he: er; she: sie; it: es; i: ich; we: wir

make: mach mache machen; makes: macht; made: gemacht; replace: ersetze ersetzen; replaced: ersetzt
change: ändere ändern verändere verändern; changed: geändert verändert; create: erstelle erstellen
created: erstellt; generate: generiere generieren erzeuge erzeugen; generated: generiert erzeugt
add: hinzufügen ergänze ergänzen; remove: entferne entfernen; removed: entfernt; show: zeige zeigen
shows: zeigt; give: gib geben; gives: gibt; take: nimm nehmen; takes: nimmt; set: setze setzen
sits: sitzt; sit: sitzen; place: stelle stellen platziere platzieren; lay: lege legen; lies: liegt
stands: steht; stand: stehen; bring: bringe bringen; use: benutze benutzen verwende verwenden
hold: halte halten; holds: hält; wear: trage tragen; wears: trägt; play: spiele spielen; plays: spielt
see: sehe sehen; sees: sieht; look: schaue schauen; looks: schaut; moves: bewege bewegen
move: gehe gehen; walks: geht läuft; walk: laufen; turn: drehe drehen; turns: dreht
open: öffne öffnen offen offene offenes; close: schließe schließen; closed: geschlossen geschlossene
connect: verbinde verbinden; transform: verwandle verwandeln; convert: konvertiere konvertieren wandle
draw: zeichne zeichnen; paint: male malen; flies: fliegt; swims: schwimmt; sleeps: schläft
smiles: lächelt; dances: tanzt; dance: tanzen; eats: isst; drinks: trinkt

+red: rot; +blue: blau; +green: grün; +yellow: gelb; +black: schwarz; +white: weiß; +grey: grau
+brown: braun; +golden: golden; pink: rosa pink; purple: lila
violet: violett violette violetter violettes; orange: orange orangene oranger; turquoise: türkis türkise
silver: silbern silberne silber; gold: gold; beige: beige
dark green: dunkelgrün dunkelgrüne dunkelgrüner; dark blue: dunkelblau dunkelblaue dunkelblauer
dark red: dunkelrot dunkelrote dunkelroter; dark grey: dunkelgrau
light blue: hellblau hellblaue hellblauer; light green: hellgrün hellgrüne
colorful: bunt bunte bunter buntes bunten; color: farbe; colors: farben

image: bild; images: bilder; photo: foto; photos: fotos; video: video; film: film; clip: clip
file: datei; template: vorlage; filter: filter; layer: ebene; layers: ebenen; frames: rahmen
resolution: auflösung; size: größe; format: format; width: breite; height: höhe
crop: zuschneiden ausschnitt

nature: natur; landscape: landschaft; water: wasser; sea: meer; ocean: ozean; lake: see; river: fluss
waterfall: wasserfall; wave: welle; waves: wellen; beach: strand; coast: küste; island: insel
forest: wald; forests: wälder; tree: baum; trees: bäume; flower: blume; flowers: blumen; rose: rose
roses: rosen; grass: gras; meadow: wiese; field: feld; leaf: blatt; leaves: blätter; branch: ast
mountain: berg; mountains: berge; hill: hügel; valley: tal; rock: fels felsen; stone: stein
stones: steine; cave: höhle; desert: wüste; jungle: dschungel; garden: garten; path: weg pfad
sky: himmel; sun: sonne; moon: mond; star: stern; stars: sterne; sunset: sonnenuntergang
sunrise: sonnenaufgang; cloud: wolke; clouds: wolken; rain: regen; rainbow: regenbogen; snow: schnee
ice: eis; fog: nebel; wind: wind; storm: sturm; thunderstorm: gewitter; lightning: blitz; fire: feuer
flame: flamme; flames: flammen; smoke: rauch; earth: erde; air: luft; sand: sand; volcano: vulkan
space: weltraum weltall; planet: planet; planets: planeten; galaxy: galaxie; universe: universum

animal: tier; animals: tiere; dog: hund; dogs: hunde; cat: katze; cats: katzen; horse: pferd
horses: pferde; bird: vogel; birds: vögel; fish: fisch; fishes: fische; wolf: wolf; wolves: wölfe
bear: bär; lion: löwe; lions: löwen; tiger: tiger; fox: fuchs; deer: hirsch reh; rabbit: hase kaninchen
mouse: maus; elephant: elefant; monkey: affe; snake: schlange; turtle: schildkröte; frog: frosch
butterfly: schmetterling; butterflies: schmetterlinge; bee: biene; spider: spinne; eagle: adler
owl: eule; raven: rabe; duck: ente; cow: kuh; sheep: schaf; pig: schwein; chicken: huhn; whale: wal
dolphin: delfin; shark: hai; octopus: krake; dragon: drache; dragons: drachen; unicorn: einhorn
goat: ziege; goose: gans; swan: schwan; hedgehog: igel; squirrel: eichhörnchen; kitten: kätzchen
puppy: welpe; dinosaur: dinosaurier; crocodile: krokodil; penguin: pinguin; camel: kamel
giraffe: giraffe; zebra: zebra; panda: panda; ant: ameise; crab: krebs; shell: muschel; pearl: perle
phoenix: phönix

person: person; people: personen leute menschen; human: mensch; man: mann; men: männer; woman: frau
women: frauen; child: kind; children: kinder; baby: baby; boy: bub; girl: mädchen; family: familie
friend: freund; friends: freunde; mother: mutter; father: vater; king: könig; queen: königin
prince: prinz; princess: prinzessin; knight: ritter; warrior: krieger; wizard: zauberer; witch: hexe
pirate: pirat; astronaut: astronaut; robot: roboter; angel: engel; demon: dämon; ghost: geist
vampire: vampir; fairy: fee; elf: elf; dwarf: zwerg; giant: riese; hero: held; face: gesicht
faces: gesichter; eye: auge; eyes: augen; hair: haar haare; mouth: mund; nose: nase; hand: hand
hands: hände; arm: arm; leg: bein; foot: fuß; head: kopf; heart: herz; body: körper; skin: haut
wing: flügel; beard: bart

house: haus; houses: häuser; castle: schloss burg; tower: turm; church: kirche; temple: tempel
palace: palast; bridge: brücke; city: stadt; cities: städte; village: dorf; street: straße
streets: straßen; building: gebäude; skyscraper: wolkenkratzer; ruin: ruine; ruins: ruinen
room: zimmer raum; kitchen: küche; window: fenster; door: tür; wall: wand mauer; roof: dach
stairs: treppe; harbor: hafen; market: markt; school: schule; library: bibliothek
lighthouse: leuchtturm; windmill: windmühle; fountain: brunnen; statue: statue; bench: bank; fence: zaun
gate: tor; airport: flughafen; station: bahnhof; car: auto; cars: autos; bicycle: fahrrad; train: zug
ship: schiff; boat: boot; airplane: flugzeug; spaceship: raumschiff; rocket: rakete; truck: lastwagen
motorcycle: motorrad; scooter: roller; taxi: taxi; tractor: traktor; helicopter: hubschrauber
balloon: ballon; anchor: anker

table: tisch; chair: stuhl; bed: bett; lamp: lampe; candle: kerze; candles: kerzen; book: buch
books: bücher; clock: uhr; mirror: spiegel; key: schlüssel; sword: schwert; shield: schild; crown: krone
ring: ring; hat: hut; dress: kleid; clothes: kleidung; jacket: jacke; coat: mantel; shirt: hemd
pants: hose; shoe: schuh; shoes: schuhe; glasses: brille; mask: maske; bag: tasche
umbrella: regenschirm; ball: ball; cup: tasse; bottle: flasche; plate: teller; bread: brot; cake: kuchen
coffee: kaffee; tea: tee; wine: wein; apple: apfel; apples: äpfel; fruit: obst frucht; camera: kamera
phone: telefon handy; computer: computer; guitar: gitarre; piano: klavier; drum: trommel; flag: flagge

+big: groß; +small: klein; +old: alt; +young: jung; +new: neu; +beautiful: schön; +bright: hell
+dark: dunkel; +light: leicht; +long: lang; +short: kurz; +high: hoch; +deep: tief; +wide: weit
+strong: stark; +wild: wild; +soft: weich; +hard: hart; +warm: warm; +cold: kalt; +wet: nass
+quiet: ruhig; +mystical: mystisch; +magical: magisch; +modern: modern; +futuristic: futuristisch
+realistic: realistisch; +romantic: romantisch; +dramatic: dramatisch; +happy: glücklich; +sad: traurig
+angry: wütend; ugly: hässlich hässliche; smooth: glatt glatte; rough: rau raue
sharp: scharf scharfe scharfes; blurry: unscharf unscharfe verschwommen
shiny: glänzend glänzende glänzender; transparent: transparent transparente
abstract: abstrakt abstrakte abstraktes; elegant: elegant elegante; epic: episch epische episches
detailed: detailliert detaillierte detailliertes; funny: lustig lustige lustiger
cute: süß süße süßer süßes niedlich niedliche; scary: gruselig gruselige gruseliger
lonely: einsam einsame einsamer; empty: leer leere leeres; full: voll volle voller

art: kunst; painting: gemälde; drawing: zeichnung; sketch: skizze; watercolor: aquarell
oil painting: ölgemälde; comic: comic; cartoon: zeichentrick; anime: anime; sculpture: skulptur
style: stil; impressionism: impressionismus; surreal: surreal surreale
minimalist: minimalistisch minimalistische; vintage: vintage

light beam: lichtstrahl; lights: lichter; lighting: beleuchtung; shadow: schatten
reflection: spiegelung; atmosphere: atmosphäre; mood: stimmung; glow: leuchten schein
glowing: leuchtend leuchtende leuchtender leuchtendes; close-up: nahaufnahme; portrait: porträt
panorama: panorama; bird's eye view: vogelperspektive; perspective: perspektive

spring: frühling; summer: sommer; autumn: herbst; winter: winter; morning: morgen; noon: mittag
evening: abend; night: nacht; midnight: mitternacht; day: tag; dawn: morgendämmerung
dusk: dämmerung abenddämmerung

wood: holz; metal: metall; glass: glas; iron: eisen; steel: stahl; copper: kupfer; clay: ton
paper: papier; leather: leder; silk: seide; marble: marmor; crystal: kristall; diamond: diamant

love: liebe; joy: freude; fear: angst; anger: wut; sadness: traurigkeit; hope: hoffnung; peace: frieden
dream: traum

flying: fliegend fliegende fliegender fliegendes; swimming: schwimmend schwimmende schwimmender
running: laufend laufende laufender rennend rennende
floating: schwebend schwebende schwebender schwebendes
burning: brennend brennende brennender brennendes; moving: bewegt bewegte

one: eins; two: zwei; three: drei; four: vier; five: fünf; six: sechs; seven: sieben; eight: acht
nine: neun; ten: zehn; hundred: hundert; thousand: tausend; half: halb; double: doppelt
masterpiece: meisterwerk; high resolution: hochauflösend hochauflösende hochauflösendes
ultra realistic: ultrarealistisch ultrarealistische fotorealistisch; quality: qualität

background: hintergrund; foreground: vordergrund; scene: szene; scenes: szenen; effect: effekt
effects: effekte; transition: übergang; motion: bewegung; speed: geschwindigkeit; contrast: kontrast
brightness: helligkeit; saturation: sättigung; sharpness: schärfe; blur: unschärfe weichzeichner
slow: langsam langsame langsamer; fast: schnell schnelle schneller schnelles
`

const ENDINGS = ['', 'e', 'er', 'es', 'em', 'en']
/** Their own endings lose a letter. */
const STEMS: Readonly<Record<string, string>> = { dunkel: 'dunkl', hoch: 'hoh' }

const inflected = (word: string) => ENDINGS.map((ending) => (ending ? (STEMS[word] ?? word) + ending : word))

/** German words in lower case, and what they are in English. */
export const GERMAN_ENGLISH_WORDS: ReadonlyMap<string, string> = new Map(
  WORDS.split(/\n|; /)
    .filter(Boolean)
    .flatMap((line) => {
      const [english = '', german = ''] = line.split(': ')
      const isAdjective = english.startsWith('+')
      const forms = german.split(' ').flatMap((word) => (isAdjective ? inflected(word) : [word]))
      return forms.map((form) => [form, isAdjective ? english.slice(1) : english] as const)
    }),
)
