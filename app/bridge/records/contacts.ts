/** An entry of the contact book. It has an address, an alias or both; what is missing is empty. */
export interface ContactRecord {
  id: string;
  name: string;
  address: string;
  /** Without its leading at sign. */
  alias: string;
  createdAt: number;
  updatedAt: number;
}
