/** One of the user's computers, registered by its desktop app. */
export interface Device {
  device_id: string;
  name?: string;
  platform?: string;
  client_version?: string;
}

export interface ListDevicesResponse {
  devices: Device[];
}
