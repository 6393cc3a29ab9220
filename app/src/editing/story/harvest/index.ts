/**
 * NAME     harvest: what Final Cut keeps of a story file, and the strict XML reader that finds it out
 */
export {
  applyHarvest,
  type CustomLutHarvest,
  customLutHarvest,
  HARVEST_KEYS,
  type HarvestCatalog,
  type HarvestMark,
} from "./apply-harvest.ts";
export { compareHarvest } from "./compare-harvest.ts";
export { harvestKit, type HarvestIndex, indexOf, twinOf } from "./harvest-kit.ts";
export { parseXml, type XmlElement } from "./parse-xml.ts";
