import record from '../../../config/brands/tolvenar/brand.json' with { type: 'json' };

export interface Brand {
  readonly id: string;
  readonly name: string;
  readonly productName: { readonly zh: string; readonly en: string };
  /** The word beside the brand mark. */
  readonly wordmark: string;
  readonly supportEmail: string | null;
  /** In whose name the service’s agents commit. */
  readonly agentEmail: string;
  readonly links: {
    readonly terms: string;
    readonly privacy: string;
    readonly docs: string;
    /** The API of the models that are paid with the account's balance. */
    readonly modelGateway: string;
    /** Where the data on regions comes from. */
    readonly regionData: string;
    /** Where the user adds to the balance. Absent where that isn’t offered. */
    readonly topUp?: string;
  };
  readonly desktop: {
    readonly appId: string;
    readonly productName: string;
    readonly packageName: string;
    readonly winPackageName: string;
    readonly publisher: string;
    readonly artifactPrefix: string;
    /** Deep-link schemes, the main one first. */
    readonly schemes: readonly string[];
    readonly loginClientId: string;
    readonly legacyDeviceNamespace: string;
  };
  readonly mobile: Readonly<Record<string, string>>;
  /** What the browser version does otherwise than by default. */
  readonly web?: {
    readonly login?: { readonly idp: string; readonly provider?: string };
    readonly purchase?: string;
    readonly desktopDownload?: boolean;
  };
}

/** Everything that names the product. */
export const BRAND: Brand = record;
