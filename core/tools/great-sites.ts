// Sites whose addresses a brain knows by heart, for looking things up: nobody but the site sees what it is asked, can count
// it, or is led to by it. Where others sell, publish or discuss, they hear how often their pages are opened, as the public does of
// encyclopedias and registries of packages: of such a site, only its search or what it writes itself stands here.

import { openedText } from '../foundation/text/opened-text.ts';
import { siteOf } from '../foundation/text/sites.ts';
import { domainOf, wordSet } from '../foundation/text/text.ts';
import { withScheme } from './web-links.ts';

/**
 * Whole host names without "www.", some with how their addresses begin. One that ends with a slash means its front page alone.
 * None where people have pages to be paid by.
 */
const GREAT = wordSet(`oed.com dwds.de dle.rae.es deepl.com oeis.org/search arxiv.org/search arxiv.org/list
  wolframalpha.com gallica.bnf.fr britishnewspaperarchive.co.uk europeana.eu jstor.org/action/dobasicsearch
  semanticscholar.org/search scholar.google.com/scholar google.com/search google.com/maps/search google.com/maps/dir
  google.com/travel/flights google.com/travel/search google.com/travel/explore google.com/finance google.de/search
  google.de/maps/search google.de/maps/dir google.co.uk/search google.co.uk/maps/search google.co.uk/maps/dir
  google.fr/search google.fr/maps/search google.fr/maps/dir google.es/search google.es/maps/search google.es/maps/dir
  google.pt/search google.pt/maps/search google.pt/maps/dir google.it/search google.it/maps/search google.it/maps/dir
  google.nl/search google.nl/maps/search google.nl/maps/dir google.com.br/search google.com.br/maps/search
  google.com.br/maps/dir google.at/search google.ch/search maps.google.com/ news.google.com/search maps.apple.com/
  bing.com/search duckduckgo.com/ duckduckgo.com/html html.duckduckgo.com/html search.brave.com/search
  startpage.com/do/search startpage.com/sp/search ecosia.org/search qwant.com/ search.yahoo.com/search
  yandex.com/search baidu.com/s youtube.com/results reddit.com/search github.com/search music.youtube.com/search
  open.spotify.com/search openstreetmap.org/ openstreetmap.org/search openstreetmap.org/directions
  nominatim.openstreetmap.org here.com wego.here.com waze.com citymapper.com komoot.com/plan cycle.travel/
  what3words.com

  dwd.de yr.no api.met.no open-meteo.com api.open-meteo.com geocoding-api.open-meteo.com
  air-quality-api.open-meteo.com openweathermap.org wttr.in aemet.es ipma.pt meteoam.it knmi.nl geosphere.at

  bahn.de int.bahn.de reiseauskunft.bahn.de bahn.com oebb.at fahrplan.oebb.at tickets.oebb.at sbb.ch
  transport.opendata.ch sncf-connect.com sncf.com ter.sncf.com ratp.fr iledefrance-mobilites.fr renfe.com cp.pt
  trenitalia.com lefrecce.it italotreno.com ns.nl belgiantrain.be ojp.nationalrail.co.uk realtimetrains.co.uk
  eurostar.com lner.co.uk gwr.com scotrail.co.uk avantiwestcoast.co.uk southwesternrailway.com northernrailway.co.uk
  crosscountrytrains.co.uk translink.co.uk irishrail.ie amtrak.com mta.info new.mta.info bvg.de hvv.de mvv-muenchen.de
  mvg.de vbb.de vrr.de vvs.de rmv.de wienerlinien.at zvv.ch tmb.cat emtmadrid.es metrolisboa.pt carris.pt stcp.pt
  metromadrid.es flixbus.com flixbus.de flixbus.co.uk global.flixbus.com firstbus.co.uk stagecoachbus.com
  arrivabus.co.uk nationalexpress.com megabus.com uk.megabus.com greyhound.com blablacar.com/search
  blablacar.de/search blablacar.fr/search nationalhighways.co.uk adac.de tomtom.com nsinternational.com atmosfair.de
  booking.com/searchresults. hotels.com/hotel-search airbnb.com/s airbnb.co.uk/s airbnb.de/s airbnb.fr/s airbnb.es/s
  airbnb.pt/s opentable.com/s opentable.co.uk/s opentable.de/s thefork.com/search thefork.co.uk/search
  thefork.fr/search thefork.es/search thefork.pt/search thefork.it/search yelp.com/search yelp.de/search
  yelp.co.uk/search justpark.com/ campingcard.co.uk/ campingcard.com/ pitchup.com/search pincamp.de/suche
  britishairways.com easyjet.com ryanair.com lufthansa.com eurowings.com swiss.com austrian.com airfrance.com
  airfrance.fr klm.com klm.nl iberia.com vueling.com flytap.com ita-airways.com wizzair.com jet2.com tui.co.uk tui.com
  condor.com transavia.com norwegian.com flysas.com finnair.com aerlingus.com delta.com united.com aa.com
  southwest.com jetblue.com emirates.com qatarairways.com turkishairlines.com latamairlines.com voegol.com.br
  voeazul.com.br heathrow.com gatwickairport.com manchesterairport.co.uk stanstedairport.com edinburghairport.com
  frankfurt-airport.com munich-airport.com munich-airport.de ber.berlin-airport.de viennaairport.com
  flughafen-zuerich.ch parisaeroport.fr schiphol.nl aena.es ana.pt adr.it stenaline.co.uk dfds.com poferries.com
  brittany-ferries.co.uk brittany-ferries.fr directferries.co.uk directferries.com

  amazon.com/s amazon.co.uk/s amazon.de/s amazon.fr/s amazon.es/s amazon.it/s amazon.nl/s amazon.com.br/s
  amazon.com.be/s amazon.ca/s vinted.co.uk/catalog vinted.de/catalog vinted.fr/catalog vinted.es/catalog
  vinted.com/catalog check24.de verivox.de moneysupermarket.com comparethemarket.com uswitch.com lelynx.fr ikea.com
  apple.com decathlon.com/search decathlon.co.uk/search decathlon.de/search decathlon.fr/search decathlon.es/es/search
  decathlon.pt/search decathlon.it/search decathlon.nl/search mediamarkt.de/de/search. mediamarkt.at/de/search.
  mediamarkt.ch/de/search. mediamarkt.es/es/search. mediamarkt.nl/nl/search. mediaworld.it/it/search.
  saturn.de/de/search. otto.de/suche zalando.de/catalog zalando.co.uk/catalog zalando.fr/catalog zalando.es/catalog
  zalando.it/catalog zalando.nl/catalog zalando.at/catalog zalando.ch/catalog aboutyou.de/suche thalia.de thalia.at
  hugendubel.de rewe.de shop.rewe.de edeka.de lidl.de lidl.co.uk lidl.fr lidl.es lidl.pt aldi-sued.de aldi-nord.de
  aldi.co.uk dm.de rossmann.de mueller.de obi.de/search bauhaus.info/suche hornbach.de/s toom.de/suche
  conrad.de/de/search. alternate.de notebooksbilliger.de fressnapf.de/search docmorris.de/search
  shop-apotheke.com/search. apotheken.de/ tesco.com/groceries sainsburys.co.uk asda.com groceries.asda.com
  morrisons.com groceries.morrisons.com waitrose.com ocado.com iceland.co.uk marksandspencer.com johnlewis.com
  argos.co.uk currys.co.uk/search screwfix.com toolstation.com diy.com/search wickes.co.uk boots.com
  superdrug.com/search halfords.com next.co.uk/search asos.com/search waterstones.com blackwells.co.uk
  worldofbooks.com very.co.uk/search dunelm.com wayfair.co.uk/keyword. wayfair.com/keyword. carrefour.fr/s
  carrefour.es/search auchan.fr/recherche auchan.pt/pt/pesquisa e.leclerc/recherche leclerc.com monoprix.fr
  fnac.com/searchresult fnac.pt/searchresult fnac.es/searchresult darty.com/nav/recherche boulanger.com/resultats
  cdiscount.com/search leroymerlin.fr/search leroymerlin.es/search leroymerlin.pt/search leroymerlin.it/search
  castorama.fr/search laredoute.fr/psrch sephora.fr sephora.com elcorteingles.es/search-nwx mercadona.es
  pccomponentes.com/search zara.com hm.com www2.hm.com uniqlo.com worten.pt/search worten.es/search
  continente.pt/pesquisa pingodoce.pt wook.pt bertrand.pt lista.mercadolivre.com.br magazineluiza.com.br/busca
  bol.com/nl/nl/s coolblue.nl ah.nl jumbo.com hema.nl migros.ch coop.ch digitec.ch/de/search galaxus.ch/de/search
  galaxus.de/search brack.ch/search billa.at shop.billa.at spar.at walmart.com/search target.com/s
  bestbuy.com/site/searchpage. costco.com homedepot.com/s lowes.com/search walgreens.com cvs.com kroger.com/search
  wholefoodsmarket.com traderjoes.com barnesandnoble.com/s macys.com/shop/search nordstrom.com/sr rei.com
  newegg.com/p/pl bhphotovideo.com thomann.de musicstore.de gear4music.com backmarket.com/en-us/search
  backmarket.co.uk/en-gb/search backmarket.de/de-de/search backmarket.fr/fr-fr/search bookshop.org/search
  uk.bookshop.org/search abebooks.com/servlet/searchresults abebooks.co.uk/servlet/searchresults
  zvab.com/servlet/searchresults souschef.co.uk medimops.de momox.de

  indeed.com/jobs uk.indeed.com/jobs de.indeed.com/jobs fr.indeed.com/jobs stepstone.de/jobs totaljobs.com/jobs
  infojobs.net/jobsearch tagesschau.de zdf.de ardmediathek.de sportschau.de srf.ch rtve.es nos.nl
  openfoodfacts.org/cgi/search. world.openfoodfacts.org/cgi/search.pl

  gov.uk nhs.uk royalmail.com parcelforce.com postoffice.co.uk evri.com dpd.co.uk track.dpd.co.uk dpd.com
  tracking.dpd.de dhl.de dhl.com gls-group.com gls-pakete.de post.at post.ch laposte.fr colissimo.fr chronopost.fr
  mondialrelay.fr correos.es ctt.pt correios.com.br rastreamento.correios.com.br postnl.nl bpost.be poste.it ups.com
  fedex.com usps.com tools.usps.com bund.de bundesregierung.de elster.de arbeitsagentur.de/jobsuche/suche
  arbeitsagentur.de/finanzielle-hilfen deutsche-rentenversicherung.de bundesbank.de destatis.de gesetze-im-internet.de
  berlin.de service.berlin.de hamburg.de muenchen.de stadt.muenchen.de koeln.de stadt-koeln.de admin.ch ch.ch
  service-public.fr lannuaire.service-public.fr ameli.fr caf.fr candidat.francetravail.fr/ francetravail.fr
  doctolib.fr/search doctolib.de/search doctolib.it/search doctoralia.es/buscar gob.es boe.es seg-social.es gov.pt
  gov.br europa.eu historicengland.org.uk ordnancesurvey.co.uk nationaltrust.org.uk english-heritage.org.uk
  citizensadvice.org.uk which.co.uk test.de verbraucherzentrale.de moneysavingexpert.com moneyhelper.org.uk
  checkatrade.com/search trustatrader.com/search trustpilot.com/search handelsregister.de gesundheitsinformation.de
  bnf.nice.org.uk nice.org.uk who.int 3237.fr

  api.coingecko.com/api/v3/simple api.coinbase.com/v2/prices api.frankfurter.dev boerse-frankfurt.de
  londonstockexchange.com eventim.de eventim.com ticketline.pt bol.pt eventbrite.com/d eventbrite.co.uk/d
  eventbrite.de/d seetickets.com/search odeon.co.uk myvue.com cineworld.co.uk picturehouses.com cinemaxx.de
  pypi.org/search npmjs.com/search crates.io/search developer.mozilla.org docs.python.org nodejs.org postgresql.org
  sqlite.org/ sqlite.org/docs. sqlite.org/lang. sqlite.org/cli. sqlite.org/search rust-lang.org doc.rust-lang.org
  go.dev/doc go.dev/ref go.dev/blog go.dev/dl learn.microsoft.com/en-us/azure learn.microsoft.com/en-us/dotnet
  learn.microsoft.com/en-us/office learn.microsoft.com/en-us/powershell learn.microsoft.com/en-us/sql
  learn.microsoft.com/en-us/windows support.microsoft.com support.apple.com developer.apple.com/design
  developer.apple.com/documentation support.google.com/accounts/answer support.google.com/android/answer
  support.google.com/calendar/answer support.google.com/chrome/answer support.google.com/drive/answer
  support.google.com/mail/answer support.google.com/photos/answer developer.android.com man7.org kernel.org debian.org
  schemas.openxmlformats.org schemas.microsoft.com purl.org/dc openoffice.org docs.oasis-open.org fonts.googleapis.com
  fonts.gstatic.com cdnjs.cloudflare.com code.jquery.com d3js.org tile.openstreetmap.org packages.debian.org
  packages.ubuntu.com archlinux.org wiki.archlinux.org/ caniuse.com cve.org rfc-editor.org datatracker.ietf.org
  news.ycombinator.com/ calendar.google.com/ web.whatsapp.com/ web.telegram.org/ w3.org/tr w3.org/1998 w3.org/1999 w3.org/2000 w3.org/2001
  w3.org/2005 iso.org ifixit.com/search haveibeenpwned.com`);

/** These live on advertisements: in a browser, whoever bids for one is told the whole address, and may hear what is pressed. */
const WITH_BIDDERS = wordSet(`soundcloud.com/search mapy.cz britannica.com merriam-webster.com
  dictionary.cambridge.org duden.de larousse.fr priberam.org dicionario.priberam.org treccani.it vandale.nl leo.org/
  dict.leo.org/german-english dict.leo.org/englisch-deutsch dict.leo.org/spanisch-deutsch
  dict.leo.org/italienisch-deutsch dict.cc linguee.com linguee.de wordreference.com reverso.net context.reverso.net
  forvo.com/search thesaurus.com imdb.com/find rottentomatoes.com/search allmusic.com/search omnicalculator.com
  calculateme.com genius.com/search azlyrics.com nature.com/search sciencedirect.com/search stackoverflow.com/search
  rome2rio.com geonames.org timeanddate.com time.is worldtimebuddy.com

  weather.com accuweather.com wetter.com wetter.de wetteronline.de wunderground.com/weather wunderground.com/forecast
  wunderground.com/hourly windy.com/ meteofrance.com eltiempo.es tiempo.com climatempo.com.br ilmeteo.it 3bmeteo.com
  buienradar.nl weeronline.nl bergfex.com/ bergfex.at/ meteoblue.com ventusky.com pollen.com tide-forecast.com
  tidetimes.org.uk surfline.com snow-forecast.com mountain-forecast.com aqicn.org iqair.com

  9292.nl nationalrail.co.uk thetrainline.com trainline.com trainline.eu thetrainline.fr seat61.com parkopedia.co.uk
  parkopedia.com flightradar24.com flightaware.com/live planefinder.net flightstats.com skyscanner.net/transport
  skyscanner.com/transport skyscanner.de/transport skyscanner.fr/transport skyscanner.es/transport
  skyscanner.pt/transport skyscanner.it/transport skyscanner.nl/transport skyscanner.com.br/transport
  kayak.com/flights kayak.co.uk/flights kayak.de/flights kayak.fr/flights kayak.es/flights kayak.pt/flights
  momondo.com/flights momondo.de/flights expedia.com/flights-search expedia.com/hotel-search
  expedia.co.uk/flights-search expedia.co.uk/hotel-search expedia.de/flights-search expedia.de/hotel-search
  expedia.fr/flights-search expedia.fr/hotel-search tripadvisor.com/search tripadvisor.co.uk/search
  tripadvisor.de/search tripadvisor.fr/search tripadvisor.es/search tripadvisor.pt/search happycow.net/

  ebay.com/sch ebay.co.uk/sch ebay.de/sch ebay.fr/sch ebay.es/sch ebay.it/sch ebay.ch/sch ebay.at/sch
  gumtree.com/search kleinanzeigen.de/s-suchanfrage. willhaben.at/iad/kaufen-und-verkaufen/marktplatz
  leboncoin.fr/recherche wallapop.com/search es.wallapop.com/search olx.pt/ads olx.com.br/brasil marktplaats.nl/q
  marktplaats.nl/l subito.it/annunci ricardo.ch/de/s idealo.de/preisvergleich idealo.co.uk/compare idealo.fr/prix
  idealo.es/precios idealo.it/confronta-prezzi idealo.at/preisvergleich geizhals.de/ geizhals.at/ geizhals.eu/
  billiger.de/search pricerunner.com/results pricespy.co.uk/search camelcamelcamel.com/search
  uk.camelcamelcamel.com/search kuantokusta.pt/search zoom.com.br/search buscape.com.br/search
  toppreise.ch/produktsuche apotheken-umschau.de goodreads.com/search

  rightmove.co.uk/property-for-sale/find. rightmove.co.uk/property-to-rent/find. rightmove.co.uk/house-prices
  zoopla.co.uk/for-sale/property zoopla.co.uk/to-rent/property zoopla.co.uk/house-prices
  onthemarket.com/for-sale/property onthemarket.com/to-rent/property spareroom.co.uk/flatshare/search.
  immobilienscout24.de/suche immowelt.de/suche immoscout24.ch/de/immobilien homegate.ch/mieten/immobilien
  homegate.ch/kaufen/immobilien immobilienscout24.at/regional seloger.com/classified-search bienici.com/recherche
  idealista.com/venta-viviendas idealista.com/alquiler-viviendas idealista.pt/comprar-casas
  idealista.pt/arrendar-casas idealista.it/vendita-case idealista.it/affitto-case fotocasa.es/es/comprar/viviendas
  fotocasa.es/es/alquiler/viviendas imovirtual.com/pt/resultados zapimoveis.com.br/venda zapimoveis.com.br/aluguel
  vivareal.com.br/venda vivareal.com.br/aluguel funda.nl/zoeken immobiliare.it/vendita-case
  immobiliare.it/affitto-case realtor.com/realestateandhomes-search autotrader.co.uk/car-search
  autotrader.com/cars-for-sale/all-cars suchen.mobile.de/fahrzeuge/search. autoscout24.de/lst autoscout24.com/lst
  autoscout24.ch/de/s lacentrale.fr/listing coches.net/segunda-mano cars.com/shopping kbb.com/ parkers.co.uk/
  whatcar.com/

  bbc.co.uk bbc.com theguardian.com thetimes.com telegraph.co.uk independent.co.uk news.sky.com ft.com economist.com
  reuters.com apnews.com nytimes.com washingtonpost.com wsj.com cnn.com edition.cnn.com npr.org cnbc.com bloomberg.com
  spiegel.de zeit.de faz.net sueddeutsche.de sz.de welt.de taz.de n-tv.de heise.de/ heise.de/news heise.de/ratgeber
  heise.de/tests golem.de kicker.de orf.at derstandard.at/ derstandard.at/story diepresse.com nzz.ch 20min.ch
  tagesanzeiger.ch lemonde.fr lefigaro.fr liberation.fr franceinfo.fr francetvinfo.fr ouest-france.fr lequipe.fr
  elpais.com elmundo.es lavanguardia.com marca.com as.com publico.pt expresso.pt observador.pt rtp.pt dn.pt jn.pt
  abola.pt record.pt g1.globo.com ge.globo.com folha.uol.com.br www1.folha.uol.com.br uol.com.br corriere.it
  repubblica.it ansa.it gazzetta.it nu.nl rte.ie irishtimes.com theverge.com arstechnica.com/ arstechnica.com/ai
  arstechnica.com/gadgets arstechnica.com/science arstechnica.com/space arstechnica.com/tech-policy techcrunch.com
  wired.com espn.com skysports.com uefa.com fifa.com premierleague.com bundesliga.com formula1.com flashscore.com
  sofascore.com livescore.com transfermarkt.com/ transfermarkt.com/schnellsuche transfermarkt.de/
  transfermarkt.de/schnellsuche tvspielfilm.de tvtoday.de radiotimes.com justwatch.com/de/suche
  justwatch.com/uk/search justwatch.com/us/search letterboxd.com/search metacritic.com

  bbcgoodfood.com/search allrecipes.com/search seriouseats.com/search epicurious.com/search chefkoch.de/rs
  essen-und-trinken.de/suche marmiton.org/recettes/recherche. 750g.com/recherche. recetasgratis.net/busqueda
  directoalpaladar.com/ tudogostoso.com.br/busca giallozafferano.it/ricerca-ricette ricette.giallozafferano.it/
  jamieoliver.com deliciousmagazine.co.uk 17track.net t.17track.net parcelsapp.com jameda.de/suchen
  gelbeseiten.de/suche dasoertliche.de/ local.ch/de/q pagesjaunes.fr/annuaire paginasamarillas.es/search yell.com/ucs
  societe.com/cgi-bin/search mayoclinic.org webmd.com healthline.com netdoktor.de vidal.fr drugs.com/search.
  drugs.com/monograph drugs.com/mtm xe.com oanda.com finanzen.net/ finanzen.net/aktien finanzen.net/devisen
  finanzen.net/index onvista.de/ onvista.de/aktien onvista.de/index boerse.de/ boursorama.com/ boursorama.com/cours
  investing.com/ investing.com/search finance.yahoo.com/lookup finance.yahoo.com/quote marketwatch.com morningstar.com
  coinmarketcap.com/ coingecko.com/ brutto-netto-rechner.info zinsen-berechnen.de calculator.net
  thesalarycalculator.co.uk ticketmaster.com ticketmaster.co.uk ticketmaster.de ticketmaster.fr ticketmaster.es
  songkick.com/search cinestar.de kino.de allocine.fr/rechercher filmstarts.de/suche fandango.com manualslib.com/s
  speedtest.net`);

/** How hosts of one site differ for the same page. */
const FRONT = /^(?:www|m|mobile)\./;
/** Straight on to the first result, or to a site that is named by a sign; or it fills in what others will read. */
const SENDS_ON = /[?&]btnI\b|[?&]q=[^&]*(?:!|%21|\\|%5c)|[?&](?:ve)?action=(?:edit|submit)|[?&]preload/i;
/** Another site may begin there, or a way out of the folder. */
const LEADS_ON = /\\|\/\/|\/\.\.|\d+(?:\.\d+){3}/;
/** It names an account whose owner sees it counted: a key, or who is paid for sending visitors. "tracking-id" is a parcel's. */
const IS_COUNTED = /[?&#][^?&#=]*(?:%|(?:(?<!-)id|key|tag|token|label)=)/i;

/** Each host, with how its addresses may begin. */
const BEGINNINGS = Map.groupBy([...GREAT, ...WITH_BIDDERS], (entry) => entry.replace(/\/.*/, ''));

const beginningsOf = (site: string): string[] => BEGINNINGS.get(site.replace(FRONT, '')) ?? [];

/** Whether an address leads to a place where many people look things up, and nobody else hears of it. */
export function isGreat(address: string): boolean {
  // URL.parse gives null for what it can't read, instead of throwing, and that becomes an empty
  // path here. The place is then a host without a path, which can fit an entry for a whole host,
  // but none with a folder and none for a front page alone. An https address that merely lacks a
  // path is another case: its pathname is "/", and by that a front page is known. Parsing also
  // leaves out the query and the fragment and resolves dots, so that "/search/../url" comes to
  // "/url", the page that would really be opened.
  const { pathname = '' } = URL.parse(address) ?? {};
  const place = (domainOf(address).replace(FRONT, '') + pathname).toLowerCase();
  // The text in which hidden signs are looked for. The scheme goes first, because LEADS_ON refuses
  // any "//" and would otherwise refuse every full address. NFKC then turns look-alikes into the
  // plain signs that the patterns know: a full-width "！" becomes "!", and a full-width slash "/".
  // This copy serves the tests alone. The place above is built from the address itself, so what is
  // changed here can make an address fail, but can't help it to fit an entry.
  const plain = openedText(address.replace(/^\w+:\/\//, '')).normalize('NFKC');
  // All of these have to hold, so one bad sign outweighs a listed place. For the last, both sides
  // get a slash at the end: "google.com/search" fits, "google.com/searchbyimage" doesn't, and
  // "yr.no" takes in all its pages. "qwant.com/" becomes "qwant.com//", which only the front page
  // gives, as its path is a slash already. An entry that ends with a dot or hyphen gets none, so
  // "booking.com/searchresults." fits "booking.com/searchresults.html". Sites with bidders pass as
  // well: who cares about those has to ask hasBidders, as tellsStranger does.
  return (
    !SENDS_ON.test(address) &&
    !SENDS_ON.test(plain) &&
    !LEADS_ON.test(plain) &&
    !IS_COUNTED.test(address) &&
    beginningsOf(domainOf(address)).some((start) => `${place}/`.startsWith(start.replace(/(?<![-.])$/, '/')))
  );
}

/** Whether such a site has that name. */
export const isGreatHost = (site: string): boolean => beginningsOf(site).length > 0;

/** Whether others hear in a browser what such a site is asked. */
export const hasBidders = (site: string): boolean =>
  beginningsOf(site).some((entry) => WITH_BIDDERS.has(entry));

/**
 * Whose page it is, for people to read: they overlook the end of a long host, and many sites give a part of theirs to anybody.
 * "azure.com (eve.azure.com)", "somebody's page at docs.google.com"
 */
export function siteShown(address: string): string {
  // Two names for one address: who answers for the page, and the exact host it is on. For
  // "eve.azure.com" they are "azure.com" and "eve.azure.com". Where anybody can have a page,
  // publisherOf gives the host itself instead of the site, so there the two don't differ.
  const [site, host] = [publisherOf(address), domainOf(address)];
  // Has to come before the two names are compared. For "docs.google.com" they are the same, so the
  // line below would show the bare host, as if the site itself had written the page. The pattern
  // behind this is anchored at both ends and names eight hosts in lower case: "mail.google.com"
  // isn't one of them, nor is a longer host that merely begins or ends like one.
  if (isForAnybody(host)) return `somebody's page at ${host}`;
  // The site stands first, since it is what the owner should go by, and the host is added whenever
  // it differs at all. So nothing of a longer host is dropped silently: "eve.azure.com" is shown
  // as "azure.com (eve.azure.com)", while a page right on "azure.com" gets the short form.
  return host === site ? site : `${site} (${host})`;
}

/** Whether anybody can have a page or a program there that tells them who comes, on a site where people have accounts. */
export const isForAnybody = (host: string): boolean =>
  /^(?:colab|docs|drive|forms|groups|lookerstudio|script|sites)\.google\.com$/.test(host);

/** Who writes there, as far as an address tells. Who is signed in on a site is so on all of it. */
export function publisherOf(link: string): string {
  // A link may come without its scheme, and a URL parser finds no host in a bare
  // "docs.google.com/document". Both branches below work on this completed address and not on the
  // link as it came, so the check and the answer speak of the same host.
  const address = withScheme(link);
  // For a host where anybody can have a page, the answer is the host and not the site: what
  // somebody wrote at "docs.google.com" mustn't pass for the word of "google.com". It doesn't tell
  // two writers on that host apart, since both get the same answer. Everywhere else the parts of a
  // site count as one publisher, so "eve.azure.com" and "azure.com" come out alike. Whoever
  // compares publishers relies on that, and a host added to isForAnybody changes the answer here
  // and the wording in siteShown together.
  return isForAnybody(domainOf(address)) ? domainOf(address) : siteOf(address);
}
