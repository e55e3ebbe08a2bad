// Beginnings of words that say how something moves; German ones are tried before the English ones.

const stems = (words: string): readonly string[] => words.split(' ')

/** A movement that a viewer cannot miss. */
export const STRONG_MOTION_STEMS = {
  en: stems(
    'turn swim dive rise lean lift walk run open clos spin push pull glide travel cross fall orbit ' +
      'reach splash surfac circl approach pass pour spread bounc expand roll slid jump leap flow burst ' +
      'sweep sink swing step climb descend emerg enter leav arriv unfold scatter gather toss catch ' +
      'throw drop dart land pounc chase follow lead race march crawl slither flap beat twist bend ' +
      'stretch press strik hit kick ride drive sail fly soar plung tumbl spill crack shatter split fold ' +
      'wrap cut slic draw writ paint appear vanish form assembl comes come goes going go charg bank sprint ' +
      'crash launch flee break slam erupt hurl lung sprin grab snatch swoop tear rush storm barrel ' +
      'thrust shove heav haul drag fling vault bolt accelerat overtak collid smash topple collaps ignit ' +
      'explod sprout lunge wheel veer swerve skid brak pivot whirl rear buck stamp ' +
      'knead hug embrac punch dig dug sign saw hammer chop carv knit sew mow wash wip scrub brush comb shav ' +
      'peel grat grind stir whisk fry chew swallow gulp lick plant harvest pluck pick feed milk sow hoist ' +
      'stack load unload carr lift hang pin nail screw bolt drill weld bend saddl harness row paddl pedal ' +
      'steer juggl dribbl wrestl danc clap bow kneel salut kiss shak strok tickl pet tie untie unwrap ' +
      'unpack zip button unbutton buckl lac dress undress lock unlock ring sharpen strum drum tear rip ' +
      'shovel rak scoop dip soak wring squeeze scrap sand type tap pass serv hand',
  ),
  de: stems(
    'dreh schwimm tauch steig lehn heb geh lauf öffn schließ wirbel schieb zieh gleit wander überquer ' +
      'fall fahr kreis folg greif spritz auftauch näher gieß breit spring hüpf fließ roll rutsch sink ' +
      'schwing klett entfalt platz streu sammel werf fang schlag bieg streck drück tret reit segel ' +
      'flieg stürz brech falt wickel schneid zeichn mal erschein verschwind komm tritt landet rast jag ' +
      'stürm sprint renn flücht kracht prall schleuder reiß stoß schnapp pack zerr schwenkt wend ' +
      'beschleunig überhol zerbrech explodier kipp schnell kurbel setz stell leg hock knie richt stemm ' +
      'paddel ruder krabbel hangel läuf fähr fäll schläg tritt stöß fäng wirf gräb grab trag träg lad läd ' +
      'knet umarm box unterschreib säg hämmer hack schäl näh strick wasch wäsch wisch schrubb feg kehr ' +
      'bürst kämm rasier bügel häng stapel misch brat brät belad bohr schraub pflanz harke ernt pflück fütter melk ' +
      'streichel küss klatsch verbeug tanz lenk tipp zupf trommel zünd knöpf bind schnür läut stempel ' +
      'beiß kau schluck schlürf trink jonglier ring kratz kneif press quetsch reib stopf füll schaufel ' +
      'schöpf servier überreich nimm nehm gib heft nagel schleif wring',
  ),
}

/** Going from one place to another. */
export const TRAVEL_STEMS = {
  en: stems(
    'walk run step climb cross strid march go goes going come enter leav arriv approach head rush sprint ' +
      'dash hurr ride descend ascend creep crawl follow lead return retreat advanc wade swim fly leap ' +
      'vault pass mov stagger stumbl limp sneak slip',
  ),
  de: stems(
    'geh lauf renn steig überquer komm tritt betret verlass näher eil folg reit schreit wander klett ' +
      'spring schwimm flieg kriech weich stolper schleich humpel stürm flücht läuf fähr tritt',
  ),
}
