// Where money and time zones belong. Tables only.

const CURRENCIES = `
AD EUR, AE AED, AF AFN, AG XCD, AI XCD, AL ALL, AM AMD, AO AOA, AR ARS, AS USD, AT EUR, AU AUD, AW AWG,
AX EUR, AZ AZN, BA BAM, BB BBD, BD BDT, BE EUR, BF XOF, BG EUR, BH BHD, BI BIF, BJ XOF, BL EUR, BM BMD,
BN BND, BO BOB, BQ USD, BR BRL, BS BSD, BT BTN, BW BWP, BY BYN, BZ BZD, CA CAD, CC AUD, CD CDF, CF XAF,
CG XAF, CH CHF, CI XOF, CK NZD, CL CLP, CM XAF, CN CNY, CO COP, CR CRC, CU CUP, CV CVE, CW ANG, CX AUD,
CY EUR, CZ CZK, DE EUR, DJ DJF, DK DKK, DM XCD, DO DOP, DZ DZD, EC USD, EE EUR, EG EGP, EH MAD, ER ERN,
ES EUR, ET ETB, FI EUR, FJ FJD, FK FKP, FM USD, FO DKK, FR EUR, GA XAF, GB GBP, GD XCD, GE GEL, GF EUR,
GG GBP, GH GHS, GI GIP, GL DKK, GM GMD, GN GNF, GP EUR, GQ XAF, GR EUR, GS GBP, GT GTQ, GU USD, GW XOF,
GY GYD, HK HKD, HN HNL, HR EUR, HT HTG, HU HUF, ID IDR, IE EUR, IL ILS, IM GBP, IN INR, IO USD, IQ IQD,
IR IRR, IS ISK, IT EUR, JE GBP, JM JMD, JO JOD, JP JPY, KE KES, KG KGS, KH KHR, KI AUD, KM KMF, KN XCD,
KP KPW, KR KRW, KW KWD, KY KYD, KZ KZT, LA LAK, LB LBP, LC XCD, LI CHF, LK LKR, LR LRD, LS LSL, LT EUR,
LU EUR, LV EUR, LY LYD, MA MAD, MC EUR, MD MDL, ME EUR, MF EUR, MG MGA, MH USD, MK MKD, ML XOF, MM MMK,
MN MNT, MO MOP, MP USD, MQ EUR, MR MRU, MS XCD, MT EUR, MU MUR, MV MVR, MW MWK, MX MXN, MY MYR, MZ MZN,
NA NAD, NC XPF, NE XOF, NF AUD, NG NGN, NI NIO, NL EUR, NO NOK, NP NPR, NR AUD, NU NZD, NZ NZD, OM OMR,
PA PAB, PE PEN, PF XPF, PG PGK, PH PHP, PK PKR, PL PLN, PM EUR, PN NZD, PR USD, PS ILS, PT EUR, PW USD,
PY PYG, QA QAR, RE EUR, RO RON, RS RSD, RU RUB, RW RWF, SA SAR, SB SBD, SC SCR, SD SDG, SE SEK, SG SGD,
SH SHP, SI EUR, SJ NOK, SK EUR, SL SLE, SM EUR, SN XOF, SO SOS, SR SRD, SS SSP, ST STN, SV USD, SX ANG,
SY SYP, SZ SZL, TC USD, TD XAF, TG XOF, TH THB, TJ TJS, TK NZD, TL USD, TM TMT, TN TND, TO TOP, TR TRY,
TT TTD, TV AUD, TW TWD, TZ TZS, UA UAH, UG UGX, US USD, UY UYU, UZ UZS, VA EUR, VC XCD, VE VES, VG USD,
VI USD, VN VND, VU VUV, WF XPF, WS WST, XK EUR, YE YER, YT EUR, ZA ZAR, ZM ZMW, ZW ZWG`;

/** The currency in use in each country, by ISO 3166-1 and ISO 4217 codes, in the order of the country codes. */
export const COUNTRY_CURRENCY: Readonly<Record<string, string>> = Object.fromEntries(
  CURRENCIES.split(',').map((row) => row.trim().split(' ')),
);

/**
 * The order is that of the rows in CURRENCIES, because Object.keys lists such keys in the order
 * they were added: AD, AE, AF and so on to ZW. A new row therefore belongs at its alphabetical
 * place, not at the end. Only a code with a currency row gets in: TF and UM have zones in ZONES
 * but no currency, so TIMEZONE_COUNTRIES can give a code that isn't in this list. A code written
 * twice would appear once, at its first place but with its last currency. The readonly type holds
 * at compile time only, and importers share this one array.
 */
export const COUNTRIES: readonly string[] = Object.keys(COUNTRY_CURRENCY);

/** Each country with its time zones, older names last. */
const ZONES = `
AD Europe/Andorra
AE Asia/Dubai
AF Asia/Kabul
AG America/Antigua
AI America/Anguilla
AL Europe/Tirane
AM Asia/Yerevan
AO Africa/Luanda
AR America/Argentina/Buenos_Aires America/Argentina/Cordoba America/Argentina/Salta America/Argentina/Jujuy America/Argentina/Tucuman America/Argentina/Catamarca America/Argentina/La_Rioja America/Argentina/San_Juan America/Argentina/Mendoza America/Argentina/San_Luis America/Argentina/Rio_Gallegos America/Argentina/Ushuaia America/Buenos_Aires America/Cordoba America/Jujuy America/Catamarca America/Mendoza
AS Pacific/Pago_Pago Pacific/Samoa US/Samoa
AT Europe/Vienna
AU Australia/Lord_Howe Antarctica/Macquarie Australia/Hobart Australia/Melbourne Australia/Sydney Australia/Broken_Hill Australia/Brisbane Australia/Lindeman Australia/Adelaide Australia/Darwin Australia/Perth Australia/Eucla Australia/LHI Australia/Tasmania Australia/Currie Australia/Victoria Australia/ACT Australia/Canberra Australia/NSW Australia/Yancowinna Australia/Queensland Australia/South Australia/North Australia/West
AW America/Aruba
AX Europe/Mariehamn
AZ Asia/Baku
BA Europe/Sarajevo
BB America/Barbados
BD Asia/Dhaka Asia/Dacca
BE Europe/Brussels
BF Africa/Ouagadougou
BG Europe/Sofia
BH Asia/Bahrain
BI Africa/Bujumbura
BJ Africa/Porto-Novo
BL America/St_Barthelemy
BM Atlantic/Bermuda
BN Asia/Brunei
BO America/La_Paz
BQ America/Kralendijk
BR America/Noronha America/Belem America/Fortaleza America/Recife America/Araguaina America/Maceio America/Bahia America/Sao_Paulo America/Campo_Grande America/Cuiaba America/Santarem America/Porto_Velho America/Boa_Vista America/Manaus America/Eirunepe America/Rio_Branco America/Porto_Acre
BS America/Nassau
BT Asia/Thimphu Asia/Thimbu
BW Africa/Gaborone
BY Europe/Minsk
BZ America/Belize
CA America/St_Johns America/Halifax America/Glace_Bay America/Moncton America/Goose_Bay America/Blanc-Sablon America/Toronto America/Iqaluit America/Atikokan America/Winnipeg America/Resolute America/Rankin_Inlet America/Regina America/Swift_Current America/Edmonton America/Cambridge_Bay America/Inuvik America/Creston America/Dawson_Creek America/Fort_Nelson America/Whitehorse America/Dawson America/Vancouver America/Montreal America/Nipigon America/Thunder_Bay America/Pangnirtung America/Coral_Harbour America/Rainy_River America/Yellowknife
CC Indian/Cocos
CD Africa/Kinshasa Africa/Lubumbashi
CF Africa/Bangui
CG Africa/Brazzaville
CH Europe/Zurich
CI Africa/Abidjan
CK Pacific/Rarotonga
CL America/Santiago America/Coyhaique America/Punta_Arenas Pacific/Easter
CM Africa/Douala
CN Asia/Shanghai Asia/Urumqi Asia/Chongqing Asia/Chungking Asia/Harbin Asia/Kashgar
CO America/Bogota
CR America/Costa_Rica
CU America/Havana
CV Atlantic/Cape_Verde
CW America/Curacao
CX Indian/Christmas
CY Asia/Nicosia Asia/Famagusta Europe/Nicosia
CZ Europe/Prague
DE Europe/Berlin Europe/Busingen
DJ Africa/Djibouti
DK Europe/Copenhagen
DM America/Dominica
DO America/Santo_Domingo
DZ Africa/Algiers
EC America/Guayaquil Pacific/Galapagos
EE Europe/Tallinn
EG Africa/Cairo
EH Africa/El_Aaiun
ER Africa/Asmara Africa/Asmera
ES Europe/Madrid Africa/Ceuta Atlantic/Canary
ET Africa/Addis_Ababa
FI Europe/Helsinki
FJ Pacific/Fiji
FK Atlantic/Stanley
FM Pacific/Chuuk Pacific/Pohnpei Pacific/Kosrae Pacific/Truk Pacific/Ponape
FO Atlantic/Faroe Atlantic/Faeroe
FR Europe/Paris
GA Africa/Libreville
GB Europe/London Europe/Belfast GB GB-Eire
GD America/Grenada
GE Asia/Tbilisi
GF America/Cayenne
GG Europe/Guernsey
GH Africa/Accra
GI Europe/Gibraltar
GL America/Nuuk America/Danmarkshavn America/Scoresbysund America/Thule America/Godthab
GM Africa/Banjul
GN Africa/Conakry
GP America/Guadeloupe
GQ Africa/Malabo
GR Europe/Athens
GS Atlantic/South_Georgia
GT America/Guatemala
GU Pacific/Guam
GW Africa/Bissau
GY America/Guyana
HK Asia/Hong_Kong Hongkong
HN America/Tegucigalpa
HR Europe/Zagreb
HT America/Port-au-Prince
HU Europe/Budapest
ID Asia/Jakarta Asia/Pontianak Asia/Makassar Asia/Jayapura Asia/Ujung_Pandang
IE Europe/Dublin Eire
IL Asia/Jerusalem Asia/Tel_Aviv Israel
IM Europe/Isle_of_Man
IN Asia/Kolkata Asia/Calcutta
IO Indian/Chagos
IQ Asia/Baghdad
IR Asia/Tehran Iran
IS Atlantic/Reykjavik Iceland
IT Europe/Rome
JE Europe/Jersey
JM America/Jamaica Jamaica
JO Asia/Amman
JP Asia/Tokyo Japan
KE Africa/Nairobi
KG Asia/Bishkek
KH Asia/Phnom_Penh
KI Pacific/Tarawa Pacific/Kanton Pacific/Kiritimati Pacific/Enderbury
KM Indian/Comoro
KN America/St_Kitts
KP Asia/Pyongyang
KR Asia/Seoul ROK
KW Asia/Kuwait
KY America/Cayman
KZ Asia/Almaty Asia/Qyzylorda Asia/Qostanay Asia/Aqtobe Asia/Aqtau Asia/Atyrau Asia/Oral Asia/Kyzylorda
LA Asia/Vientiane
LB Asia/Beirut
LC America/St_Lucia
LI Europe/Vaduz
LK Asia/Colombo
LR Africa/Monrovia
LS Africa/Maseru
LT Europe/Vilnius
LU Europe/Luxembourg
LV Europe/Riga
LY Africa/Tripoli Libya
MA Africa/Casablanca
MC Europe/Monaco
MD Europe/Chisinau Europe/Tiraspol
ME Europe/Podgorica
MF America/Marigot
MG Indian/Antananarivo
MH Pacific/Majuro Pacific/Kwajalein Kwajalein
MK Europe/Skopje
ML Africa/Bamako
MM Asia/Yangon Asia/Rangoon
MN Asia/Ulaanbaatar Asia/Hovd Asia/Ulan_Bator Asia/Choibalsan
MO Asia/Macau Asia/Macao
MP Pacific/Saipan
MQ America/Martinique
MR Africa/Nouakchott
MS America/Montserrat
MT Europe/Malta
MU Indian/Mauritius
MV Indian/Maldives
MW Africa/Blantyre
MX America/Mexico_City America/Cancun America/Merida America/Monterrey America/Matamoros America/Chihuahua America/Ciudad_Juarez America/Ojinaga America/Mazatlan America/Bahia_Banderas America/Hermosillo America/Tijuana America/Santa_Isabel Mexico/General Mexico/BajaNorte Mexico/BajaSur
MY Asia/Kuala_Lumpur Asia/Kuching
MZ Africa/Maputo
NA Africa/Windhoek
NC Pacific/Noumea
NE Africa/Niamey
NF Pacific/Norfolk
NG Africa/Lagos
NI America/Managua
NL Europe/Amsterdam
NO Europe/Oslo Atlantic/Jan_Mayen
NP Asia/Kathmandu Asia/Katmandu
NR Pacific/Nauru
NU Pacific/Niue
NZ Pacific/Auckland Pacific/Chatham NZ NZ-CHAT Antarctica/McMurdo Antarctica/South_Pole
OM Asia/Muscat
PA America/Panama
PE America/Lima
PF Pacific/Tahiti Pacific/Marquesas Pacific/Gambier
PG Pacific/Port_Moresby Pacific/Bougainville
PH Asia/Manila
PK Asia/Karachi
PL Europe/Warsaw Poland
PM America/Miquelon
PN Pacific/Pitcairn
PR America/Puerto_Rico
PS Asia/Gaza Asia/Hebron
PT Europe/Lisbon Atlantic/Madeira Atlantic/Azores Portugal
PW Pacific/Palau
PY America/Asuncion
QA Asia/Qatar
RE Indian/Reunion
RO Europe/Bucharest
RS Europe/Belgrade
RU Europe/Kaliningrad Europe/Moscow Europe/Kirov Europe/Volgograd Europe/Astrakhan Europe/Saratov Europe/Ulyanovsk Europe/Samara Asia/Yekaterinburg Asia/Omsk Asia/Novosibirsk Asia/Barnaul Asia/Tomsk Asia/Novokuznetsk Asia/Krasnoyarsk Asia/Irkutsk Asia/Chita Asia/Yakutsk Asia/Khandyga Asia/Vladivostok Asia/Ust-Nera Asia/Magadan Asia/Sakhalin Asia/Srednekolymsk Asia/Kamchatka Asia/Anadyr W-SU
RW Africa/Kigali
SA Asia/Riyadh
SB Pacific/Guadalcanal
SC Indian/Mahe
SD Africa/Khartoum
SE Europe/Stockholm
SG Asia/Singapore Singapore
SH Atlantic/St_Helena
SI Europe/Ljubljana
SJ Arctic/Longyearbyen
SK Europe/Bratislava
SL Africa/Freetown
SM Europe/San_Marino
SN Africa/Dakar
SO Africa/Mogadishu
SR America/Paramaribo
SS Africa/Juba
ST Africa/Sao_Tome
SV America/El_Salvador
SX America/Lower_Princes
SY Asia/Damascus
SZ Africa/Mbabane
TC America/Grand_Turk
TD Africa/Ndjamena
TF Indian/Kerguelen
TG Africa/Lome
TH Asia/Bangkok
TJ Asia/Dushanbe
TK Pacific/Fakaofo
TL Asia/Dili
TM Asia/Ashgabat Asia/Ashkhabad
TN Africa/Tunis
TO Pacific/Tongatapu
TR Europe/Istanbul Asia/Istanbul Turkey
TT America/Port_of_Spain
TV Pacific/Funafuti
TW Asia/Taipei ROC
TZ Africa/Dar_es_Salaam
UA Europe/Simferopol Europe/Kyiv Europe/Kiev Europe/Uzhgorod Europe/Zaporozhye
UG Africa/Kampala
UM Pacific/Midway Pacific/Wake
US America/New_York America/Detroit America/Kentucky/Louisville America/Kentucky/Monticello America/Indiana/Indianapolis America/Indiana/Vincennes America/Indiana/Winamac America/Indiana/Marengo America/Indiana/Petersburg America/Indiana/Vevay America/Chicago America/Indiana/Tell_City America/Indiana/Knox America/Menominee America/North_Dakota/Center America/North_Dakota/New_Salem America/North_Dakota/Beulah America/Denver America/Boise America/Phoenix America/Los_Angeles America/Anchorage America/Juneau America/Sitka America/Metlakatla America/Yakutat America/Nome America/Adak Pacific/Honolulu America/Louisville America/Indianapolis America/Fort_Wayne America/Knox_IN America/Shiprock America/Atka Pacific/Johnston
UY America/Montevideo
UZ Asia/Samarkand Asia/Tashkent
VA Europe/Vatican
VC America/St_Vincent
VE America/Caracas
VG America/Tortola
VI America/St_Thomas America/Virgin
VN Asia/Ho_Chi_Minh Asia/Saigon
VU Pacific/Efate
WF Pacific/Wallis
WS Pacific/Apia
YE Asia/Aden
YT Indian/Mayotte
ZA Africa/Johannesburg
ZM Africa/Lusaka
ZW Africa/Harare`;

/** The country of each time zone that belongs to one. */
export const TIMEZONE_COUNTRIES: Readonly<Record<string, string>> = Object.fromEntries(
  ZONES.trim()
    .split('\n')
    .flatMap((line) => {
      // The first word of a row is the country and the rest are its zones: "ES Europe/Madrid
      // Africa/Ceuta Atlantic/Canary" gives ES and three names. Zone names have underscores where
      // a space would be, so a single space is enough to part them, but two in a row would add an
      // empty name to the result. A row with a country alone adds nothing. The first word may come
      // again as a zone, as in the GB and NZ rows, because those are also old zone names; only its
      // place tells which is meant.
      const [country = '', ...zones] = line.split(' ');
      // Turns the row around, zone first, because Object.fromEntries takes the first of each pair
      // as the key. flatMap removes just one level of nesting, so the pairs themselves stay whole.
      // A zone may stand in one row only: in a second one, the later country would win without an
      // error. A zone outside the table gives undefined, though the type says string, and is left
      // to TIMEZONE_PREFIXES. The table has to be asked first: US/Samoa is listed under AS, while
      // the prefix US/ would make it US. US/Pacific isn't listed, so there the prefix decides.
      return zones.map((zone) => [zone, country]);
    }),
);

/** Tells the country of a zone that is not in the table; the first that fits counts. */
export const TIMEZONE_PREFIXES: readonly (readonly [prefix: string, country: string])[] = [
  ['America/Argentina/', 'AR'],
  ['America/Indiana/', 'US'],
  ['America/Kentucky/', 'US'],
  ['America/North_Dakota/', 'US'],
  ['US/', 'US'],
  ['Canada/', 'CA'],
  ['Brazil/', 'BR'],
  ['Chile/', 'CL'],
  ['Mexico/', 'MX'],
  ['Australia/', 'AU'],
];
