import { createContext, use } from 'react';
import type { VillageStage } from './stage.ts';

export const StageContext = createContext<VillageStage | null>(null);

/** The stage of the view that draws this. Outside a view there is none, and things stand still. */
export const useStage = () => use(StageContext);
