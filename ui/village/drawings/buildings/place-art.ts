/*
 * Maps the name of each place to the component that draws it, so a drawing can be picked by key.
 */
import { GardenArt } from './garden.tsx';
import { CastleArt, LighthouseArt, WindmillArt } from './hill-places.tsx';
import { BridgeArt, MarketArt, ParkArt, TreehouseArt, WellArt } from './meadow-places.tsx';

export const PLACE_ART = {
  garden: GardenArt,
  well: WellArt,
  windmill: WindmillArt,
  market: MarketArt,
  lighthouse: LighthouseArt,
  bridge: BridgeArt,
  park: ParkArt,
  treehouse: TreehouseArt,
  castle: CastleArt,
};
