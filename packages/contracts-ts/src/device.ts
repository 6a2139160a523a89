/** One of the user's computers, registered by its desktop app. */
export interface Device {
  device_id: string;
  name?: string;
  platform?: string;
  client_version?: string;
}

export interface ListDevicesResponse {
  devices?: Device[];
}

/** Makes a computer one of the user's devices, or brings what is known of it up to date. */
export interface RegisterDeviceRequest {
  /** The installation's own name for itself. */
  client_device_id: string;
  name: string;
  platform: string;
  client_version?: string;
  hardware_key?: string;
}
